/*
 * Builds one set of signed events, writes it into a directory for each of five relays and starts
 * them as child processes. They start one after another, because the address that each one sends
 * is awaited before the next is forked.
 */
import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { Event } from '../src/nostr/Event.ts';
import { generate64RandomHexChars } from '../src/nostr/Keychain.ts';
import { getPublicKey, sign } from '../src/nostr/worker/secp256k1.ts';

import { STORED } from './stored.ts';

const COUNT = 5;
const TEN_SECONDS = 10;

/** Relays that all hold the same messages, each a process of its own. */
export async function startRelays(directory: string) {
  // Made once for all relays, so the 5000 + 2000 events have the same ids everywhere.
  const file = Object.entries(STORED)
    .flatMap(([group, count]) => messages(group, count))
    .join('\n');
  const relays: ChildProcess[] = [];
  const urls: string[] = [];
  for (let i = 0; i < COUNT; i++) {
    const home = join(directory, `relay-${i}`);
    mkdirSync(home);
    writeFileSync(join(home, 'relay.jsonl'), file);
    const relay = fork(new URL('./relay.ts', import.meta.url), [home], {
      execArgv: ['--import', 'tsx'],
    });
    relays.push(relay);
    // The listener is added in the same turn as the fork, so the first message cannot slip by.
    const [url] = await once(relay, 'message');
    urls.push(url);
  }
  const close = () => {
    for (const relay of relays) relay.kill();
  };
  return { urls, close };
}

/** Returns messages as a relay keeps them, one every ten seconds. */
function messages(group: string, count: number): string[] {
  const now = Math.floor(Date.now() / 1000);
  // Event 0 is from now and event 4999 is 49,990 seconds older, almost 14 hours.
  return Array.from({ length: count }, (_, i) => {
    const key = generate64RandomHexChars();
    const draft = {
      kind: 445,
      tags: [['h', group]],
      content: `${i} ${'x'.repeat(400)}`,
      createdAt: now - i * TEN_SECONDS,
    };
    const event = Event.unsigned(draft, getPublicKey(key));
    // The signature covers the id, so the draft must be complete before this.
    return JSON.stringify(['', Event.toJson({ ...event, sig: sign(event.id, key) })]);
  });
}
