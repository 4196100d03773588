type CallBack = (...values: unknown[]) => void;

/** Who wants to hear of something, in the order in which they came. Each observer takes the callbacks it needs. */
export class Observers<Observer extends object> {
  private readonly observers = new Set<Observer>();

  /** Gives the function that ends it. */
  add(observer: Observer): () => void {
    this.observers.add(observer);
    return () => this.remove(observer);
  }

  remove(observer: Observer): void {
    this.observers.delete(observer);
  }

  /** An observer that fails keeps nobody else from hearing it. */
  tell<Name extends keyof Observer>(
    name: Name,
    ...values: Parameters<Extract<Observer[Name], (...values: never[]) => void>>
  ): void {
    for (const observer of [...this.observers]) {
      if (!this.observers.has(observer)) continue;
      try {
        (observer[name] as CallBack | undefined)?.apply(observer, values);
      } catch (error) {
        console.error(`An observer of ${String(name)} failed:`, error);
      }
    }
  }
}
