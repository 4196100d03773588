import { isUnreadable, Unreadable } from '../../nostr/Unreadable.ts';

/**
 * Runs work on data from others. The library throws many kinds of errors for damaged or forged data: all become
 * `Unreadable`.
 */
export async function untrusted<Result>(work: () => Promise<Result>): Promise<Result> {
  try {
    return await work();
  } catch (error) {
    throw isUnreadable(error) ? error : new Unreadable(String(error));
  }
}
