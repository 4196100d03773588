/**
 * An error that people can do something about. Only `name` and `message` reach another thread. The name leads to a text
 * for people (`explainFailure`), and the message is for the console.
 */
export class Failure extends Error {
  constructor(
    override readonly name: string,
    message: string,
    options?: ErrorOptions,
  ) {
    super(message, options);
  }
}
