import { isMissingPart, throughGaps } from '../../platform/throughGaps.ts';
import type { LoginFailure } from './LoginFailure.ts';
import type { LoginManager } from './LoginManager.ts';

/**
 * Returns whether somebody is signed in now. Fails with the reason that observers are told. People who are new may need
 * parts of the app that are still on their way.
 */
export function attemptLogin(
  manager: LoginManager,
  login: () => Promise<boolean>,
): Promise<boolean> {
  return throughGaps(() => attempt(manager, login), { mayPass: isMissingPart });
}

async function attempt(manager: LoginManager, login: () => Promise<boolean>): Promise<boolean> {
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
