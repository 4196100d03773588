type Part = (...values: unknown[]) => Promise<unknown>;

/**
 * An object in a worker that outlives the worker: in the next one it is opened again by the next call, and whoever
 * watches it goes on watching. Once something of it has been closed it stays closed.
 */
export class LastingObject {
  private readonly watching: { path: string[]; values: unknown[] }[] = [];
  private isClosed = false;

  /** `worker` is the one that lives in, `findWorker` gives the one that lives now. */
  constructor(
    private object: Promise<unknown>,
    private worker: object | undefined,
    private readonly findWorker: () => object,
    private readonly open: () => Promise<unknown>,
  ) {}

  /** Looks like the object. */
  part(path: string[] = []): Part {
    return new Proxy(async () => {}, {
      get: (_, name) =>
        typeof name === 'symbol' || name === 'then' ? undefined : this.part([...path, name]),
      apply: (_, __, values) => this.call(path, values),
    });
  }

  private async call(path: string[], values: unknown[]): Promise<unknown> {
    if (!this.isClosed && this.worker !== this.findWorker()) this.openAgain();
    if (path.at(-1) === 'close') this.isClosed = true;
    const answer = await partOf(await this.object, path)(...values);
    if (path.at(-1) === 'watch') this.watching.push({ path, values });
    return answer;
  }

  private openAgain(): void {
    this.worker = this.findWorker();
    this.object = this.open().then(async (object) => {
      for (const { path, values } of this.watching) await partOf(object, path)(...values);
      return object;
    });
    this.object.catch(() => {
      this.worker = undefined; // the next call tries again
    });
  }
}

function partOf(object: unknown, path: string[]): Part {
  return path.reduce((part, name) => Reflect.get(Object(part), name), object) as Part;
}
