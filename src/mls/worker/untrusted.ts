import { isUnreadable, Unreadable } from '../../nostr/Unreadable.ts';

/** For work on what others have sent: the library fails over it in many ways, and all mean the same. */
export async function untrusted<Result>(work: () => Promise<Result>): Promise<Result> {
  try {
    return await work();
  } catch (error) {
    throw isUnreadable(error) ? error : new Unreadable(String(error));
  }
}
