import type { LoginManagerObserver } from './LoginManagerObserver.ts';

type CallBack = (...values: unknown[]) => void;

/** Who wants to hear of logins, in the order in which they came. */
export class LoginObservers {
  private readonly observers = new Set<LoginManagerObserver>();

  add(observer: LoginManagerObserver): void {
    this.observers.add(observer);
  }

  remove(observer: LoginManagerObserver): void {
    this.observers.delete(observer);
  }

  /** One that fails keeps nobody else from hearing it. */
  tell<Name extends keyof LoginManagerObserver>(
    name: Name,
    ...values: Parameters<NonNullable<LoginManagerObserver[Name]>>
  ): void {
    for (const observer of [...this.observers]) {
      try {
        (observer[name] as CallBack | undefined)?.apply(observer, values);
      } catch (error) {
        console.error(`An observer of ${name} failed:`, error);
      }
    }
  }
}
