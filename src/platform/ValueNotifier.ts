/** A value that tells when it changes. Publish a new array or object for each change; an equal value tells nobody. */
export class ValueNotifier<Value> {
  private current: Value;
  private readonly listeners = new Set<() => void>();

  constructor(value: Value) {
    this.current = value;
  }

  get value(): Value {
    return this.current;
  }

  set value(value: Value) {
    if (Object.is(value, this.current)) return;
    this.current = value;
    for (const listener of [...this.listeners]) listener();
  }

  /** Whether anybody would hear of a change. */
  get isFollowed(): boolean {
    return this.listeners.size > 0;
  }

  /** Returns the function that ends it. */
  readonly subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => {
      this.listeners.delete(listener);
    };
  };
}
