import type { LoginFailure } from './LoginFailure.ts';
import type { LoginManager } from './LoginManager.ts';

/** Answers whether somebody is signed in now, and fails with what is in the way. */
export async function attemptLogin(
  manager: LoginManager,
  login: () => Promise<boolean>,
): Promise<boolean> {
  let failure: LoginFailure | undefined;
  const leave = manager.addObserver({
    onLoginFailure(reason) {
      failure = reason;
    },
  });
  const isSignedIn = await login().finally(leave);
  if (failure) throw failure.cause ?? failure;
  return isSignedIn;
}
