import type { Circle } from '../../../chatcore/circle/Circle.ts';

/** How an account signs. The numbers are stored. */
export const LoginType = {
  /** With a key on this device. */
  nesc: 1,
  /** By an app on the phone. */
  androidSigner: 2,
  /** By a signer somewhere else. */
  remoteSigner: 3,
} as const;
export type LoginType = (typeof LoginType)[keyof typeof LoginType];

/** What this device knows about somebody who signs in here. Never changed, only replaced. Times are in milliseconds. */
export interface AccountModel {
  readonly pubkey: string;
  readonly loginType: LoginType;
  /** In memory only. */
  readonly privateKey?: string | undefined;
  /** Empty when a signer holds the key. */
  readonly encryptedPrivKey: string;
  readonly defaultPassword: string;
  /** Where the remote signer is found; empty without one. */
  readonly nostrConnectUri: string;
  /** The key by which the remote signer knows this device. */
  readonly nostrConnectClientPrivkey?: string | undefined;
  readonly circles: readonly Circle[];
  readonly createdAt: number;
  readonly lastLoginAt: number;
  readonly lastLoginCircleId?: string | undefined;
  /** The circle that was removed last. If it is still in `circles`, the removal was interrupted. */
  readonly removedCircleId?: string | undefined;
  readonly pushToken?: string | undefined;
}

export function newAccount(pubkey: string, loginType: LoginType): AccountModel {
  const now = Date.now();
  return {
    pubkey,
    loginType,
    encryptedPrivKey: '',
    defaultPassword: '',
    nostrConnectUri: '',
    circles: [],
    createdAt: now,
    lastLoginAt: now,
  };
}
