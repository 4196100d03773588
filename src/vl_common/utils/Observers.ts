type CallBack = (...values: unknown[]) => void;

/** Observers, in the order in which they were added. Each has only the callbacks that it needs. */
export class Observers<Observer extends object> {
  private readonly observers = new Set<Observer>();

  /** Returns the function that removes the observer. */
  add(observer: Observer): () => void {
    this.observers.add(observer);
    return () => this.remove(observer);
  }

  remove(observer: Observer): void {
    this.observers.delete(observer);
  }

  /** Calls all observers, also when one of them fails. */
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
