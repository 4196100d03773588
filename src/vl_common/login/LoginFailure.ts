import { messageOf } from '../../platform/messageOf.ts';

export const LoginFailureType = {
  invalidKeyFormat: 'invalidKeyFormat',
  errorEnvironment: 'errorEnvironment',
  accountDbFailed: 'accountDbFailed',
  circleDbFailed: 'circleDbFailed',
} as const;
export type LoginFailureType = (typeof LoginFailureType)[keyof typeof LoginFailureType];

/** Why somebody could not sign in, or enter a circle. Its name is its type. */
export class LoginFailure extends Error {
  readonly circleId: string | undefined;

  constructor(
    readonly type: LoginFailureType,
    message: string,
    { circleId, cause }: { circleId?: string; cause?: unknown } = {},
  ) {
    super(message, { cause });
    this.name = type;
    this.circleId = circleId;
  }

  /** Keeps what is a LoginFailure already. */
  static from(cause: unknown, complaint: string, type: LoginFailureType): LoginFailure {
    if (cause instanceof LoginFailure) return cause;
    const reason = messageOf(cause);
    return new LoginFailure(type, `${complaint}: ${reason}`, { cause });
  }
}
