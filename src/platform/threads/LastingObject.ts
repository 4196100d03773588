type Part = (...values: unknown[]) => Promise<unknown>;

/**
 * An object in a worker that outlives the worker. The next call opens it again in the next worker, and those who watch
 * it go on watching. Once the object or a part of it was closed, it stays closed.
 */
export class LastingObject {
  private readonly watching: { path: string[]; values: unknown[] }[] = [];
  private isClosed = false;

  /** `worker` is where the object is now. `findWorker` returns the worker that runs at the moment. */
  constructor(
    private object: Promise<unknown>,
    private worker: object | undefined,
    private readonly findWorker: () => object,
    private readonly open: () => Promise<unknown>,
  ) {}

  /** Returns a stand-in for the object, or for the part of it at this path. */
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
