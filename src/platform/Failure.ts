/**
 * What people can do something about. Only `name` and `message` reach another thread: the name leads to a text for
 * people (`explainFailure`), and the message is for whoever looks into the console.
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
