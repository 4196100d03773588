import type { ValueNotifier } from '../../platform/ValueNotifier.ts';

export interface UIUser {
  /** Their public key. */
  readonly id: string;
  /** What is known about them, and may change while they are on the screen: `account.getUserNotifier(id)`. */
  readonly profileRecord?: ValueNotifier<{ readonly nickName: string; readonly name: string }>;
  /** For somebody without a profile. */
  readonly lastName?: string;
}

export function getUserName({ profileRecord, lastName = '' }: UIUser): string {
  const { nickName = '', name = '' } = profileRecord?.value ?? {};
  return nickName.trim() || name.trim() || lastName.trim() || 'unknown';
}
