export const LoginFailureType = {
  invalidKeyFormat: 'invalidKeyFormat',
  errorEnvironment: 'errorEnvironment',
  accountDbFailed: 'accountDbFailed',
  circleDbFailed: 'circleDbFailed',
} as const;
export type LoginFailureType = (typeof LoginFailureType)[keyof typeof LoginFailureType];

/** Why somebody could not sign in, or enter a circle. */
export class LoginFailure extends Error {
  override name = 'LoginFailure';

  constructor(
    readonly type: LoginFailureType,
    message: string,
    readonly circleId?: string,
  ) {
    super(message);
  }
}
