import type { Localized } from '../../vl_localizable/Localized.ts';
import { type LoginFailure, LoginFailureType } from './LoginFailure.ts';
import type { LoginManager } from './LoginManager.ts';

/** They say what people can do about them. */
const OBSTACLES = ['DiskFullError', 'InUseError', 'LostKeyError'];

/** Answers whether somebody is signed in now, and fails with a sentence that says why not. */
export async function attemptLogin(
  manager: LoginManager,
  localized: Localized,
  login: () => Promise<boolean>,
): Promise<boolean> {
  let failure: LoginFailure | undefined;
  const leave = manager.addObserver({
    onLoginFailure(reason) {
      failure = reason;
    },
  });
  const isSignedIn = await login().finally(leave);
  if (!failure) return isSignedIn;
  const { cause } = failure;
  if (cause instanceof Error && OBSTACLES.includes(cause.name)) throw cause;
  await localized.registerLocale('vl_login');
  throw new Error(sentenceFor(failure, localized.text), { cause: failure });
}

function sentenceFor({ type, message }: LoginFailure, text: Localized['text']): string {
  if (type === LoginFailureType.invalidKeyFormat)
    return text('vl_login.private_key_regular_failed');
  if (type === LoginFailureType.errorEnvironment) return `Environment error: ${message}`;
  return message;
}
