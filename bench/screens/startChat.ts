/*
 * Makes up a new person five times, opens their page and times the way from "Continue" to the text
 * field of the chat. `meetSomebody` prepares each person before the clock starts, and the fresh
 * key means that no earlier chat with them can be opened instead.
 */
import type { ChatCoreManager } from '../../src/chatcore/ChatCoreManager.ts';
import { generateNewKeychain } from '../../src/nostr/Keychain.ts';
import { middleOf } from '../timing.ts';
import { openCore } from './openCore.ts';
import { shown, tap } from './painted.ts';
import type { Screen } from './Screen.ts';

const ROUNDS = 5;

export const startChat: Screen = {
  slowdown: 1,

  async store() {},

  async measure({ client, modules, navigator }) {
    await shown('h1');
    const core = await openCore(client);
    // Waiting here keeps the time for connecting out of the first round.
    await core.circle.connect.waitForRelayConnection({ relay: core.circle.relay });
    const times: number[] = [];
    while (times.length < ROUNDS) {
      const pubkey = await meetSomebody(core);
      void modules.module('vl_chat')?.ContactUserInfoPage({ pubkey });
      await tap('Send a message');
      // The clock starts with this second tap. The one before it only leads to the confirmation.
      const start = await tap('Continue');
      await shown('textarea');
      times.push(performance.now() - start);
      await navigator.popToRoot();
    }
    return [`from the confirmation to the new chat: ${middleOf(times).toFixed(0)} ms`];
  },
};

/** Somebody who exists only as a key, and has shown their code. */
async function meetSomebody({ circle, groups }: ChatCoreManager): Promise<string> {
  const { public: pubkey } = await generateNewKeychain(circle.needs.nostr);
  // The user's own engine makes the key package in the name of the new key, so no second client
  // has to run.
  const made = await circle.engine.createKeyPackageForEvent(pubkey, [], 'Sovna', 1_000_000_000);
  await groups.inviteLinks.handleOneTimeInviteLink(made.encoded_key_package, [], pubkey);
  return pubkey;
}
