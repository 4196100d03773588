/*
 * Compares the memory of one page at three moments: with a chat open, after photos, a film and a
 * call, and after the browser was made short of memory. A second page plays the friend who takes
 * the call. An earlier page prepares the profile and is closed before the measured page opens with
 * that same profile.
 */
import type { Browser } from './Browser.ts';
import { when } from './measureCalls.ts';

const SLOWDOWN = 4;

interface Pages {
  open(page: string, profile?: string): Promise<Browser>;
  addressOf(page: string): string;
  /** A page in whose process nothing of the app has run. */
  empty: string;
}

/** What an open chat takes, and what fifty photos, a film and a call leave behind. */
export async function measureMemory(
  { open, addressOf, empty }: Pages,
  profile: string,
  relay: string,
): Promise<string[]> {
  const friend = await open('calls.html');
  const first = await open('leftovers.html', profile);
  await friend.evaluate(when(`'caller' in globalThis`)); // it may still be starting
  await friend.evaluate(`person.enter('${relay}', 'Friend')`);
  const code = JSON.stringify(await friend.evaluate('person.showCode()'));
  const group = await first.evaluate(`phone.store('${relay}', ${code})`);
  await friend.evaluate(`person.join('${group}')`);
  await first.close();

  // Starts on the empty page, so that the phone's settings are in place before the app loads.
  const phone = await open(empty, profile);
  try {
    await phone.becomePhone(SLOWDOWN);
    await phone.load(addressOf('leftovers.html'));
    await phone.evaluate('phone.openChat()');
    const before = await phone.memory();
    await phone.evaluate('phone.lookAtPhotos()');
    await phone.evaluate('phone.watchFilm()');
    const accept = async () => {
      await friend.evaluate(when(`caller.state() === 'ringing'`));
      await friend.evaluate('caller.accept()');
    };
    // Both sides run together, because the friend has to accept while the phone is still calling.
    await Promise.all([phone.evaluate('phone.call()'), accept()]);
    const after = await phone.memory();
    await phone.runShortOfMemory();
    const needed = await phone.memory();
    // With 80 MB before, 120 after and 90 when memory is short, the lines say 80, 40 and 30.
    return [
      `memory of an open chat: ${before} MB`,
      `more after fifty photos, a film and a call: ${after - before} MB`,
      `of these the browser gives back when memory is short: ${after - needed} MB`,
    ];
  } finally {
    await Promise.all([phone.close(), friend.close()]);
  }
}
