/*
 * Drives the `core` of several people against relays that set limits, forget, stall or refuse.
 * Some relays come from `startPeers` with options. The others are the `relay` given to a test,
 * which changes its mood with `be` or has its incoming frames caught in `toRelay`. What people
 * read, and how groups and people are named, shows whether everything has come through.
 */
import { expect, onTestFinished, vi } from 'vitest';
import { type PeersOptions, startPeers } from '../dev/startPeers.ts';
import { refusesDate } from '../src/nostr/refusesDate.ts';
import { test } from './clients/clients.ts';
import {
  areTogether,
  isNamed,
  join,
  keysOf,
  meet,
  nobody,
  readsIn,
  rename,
  say,
  startGroup,
} from './clients/groups.ts';
import type { Person } from './clients/Person.ts';

// Holds for each test here. One wait below may take 60 seconds by itself.
vi.setConfig({ testTimeout: 90_000 });

/**
 * The first person is the one whose name is wanted, the second the one who is asked, since a new
 * name has to travel to others.
 */
async function nameOf(person: Person, { core }: Person): Promise<string | undefined> {
  const [key = ''] = keysOf([person]);
  return (await core.account.getUserInfo(key))?.name;
}

/** A change that the relay does not take now may be told as late. Then it goes by itself. */
function soonOrLater(change: Promise<unknown>): Promise<unknown> {
  // Any other error fails the test here.
  return change.catch((error) => expect(error).toMatchObject({ name: 'LateChangeError' }));
}

test.for<[name: string, options: PeersOptions]>([
  ['has all limits', {}],
  ['wants to know everybody', { authentication: 'always' }],
  ['takes four questions at a time, and does not say so', { mostSubscriptions: 4 }],
])(
  'on a relay that %s, people meet, begin a group and come back',
  async ([, options], { ann, bob, cid }) => {
    const { close, relayUrl } = await startPeers(options);
    // Registered before anything can fail, so the servers close in any case.
    onTestFinished(close);
    for (const person of [ann, bob, cid]) await person.enterCircle(relayUrl);
    await meet(ann, bob);
    // A chat of two is a group as well: without a name, and with Ann as its only admin.
    const two = { name: '', members: keysOf([ann, bob]), admins: keysOf([ann]) };
    const chat = await ann.core.groups.createMLSGroup(two, nobody);
    if (!chat) throw new Error('There is no chat');
    await join(bob, chat);
    await say(bob, chat, 'Hello');
    await readsIn(ann, chat, ['Hello']);

    const group = await startGroup(ann, [bob, cid]);
    await areTogether(group, ann, bob, cid);
    // Bob misses one text. After his return, both the chat and the group must be complete, with
    // that text at the end.
    await bob.leaveCircle();
    await say(ann, group, 'While Bob is away');
    await bob.enterCircle(relayUrl);
    await readsIn(bob, chat, ['Hello']);
    await readsIn(bob, group, ['from 0', 'from 1', 'from 2', 'While Bob is away']);
  },
);

test('on a relay that soon forgets everything, people are invited all the same', async ({
  ann,
  bob,
  cid,
  dan,
  relay,
}) => {
  // Set before anybody enters, so the invitations have to get through under this condition.
  relay.be('forgetful');
  for (const person of [ann, bob, cid, dan]) await person.enterCircle(relay.url);
  const group = await startGroup(ann, [bob, cid, dan]);
  await say(ann, group, 'Hello');
  for (const person of [bob, cid, dan]) await readsIn(person, group, ['Hello']);
});

test.for(['wants it slower', 'drops frames', 'busy'] as const)(
  'when a relay %s for a moment, nothing fails that succeeds a little later',
  async (mood, { ann, bob, relay }) => {
    await ann.enterCircle(relay.url);
    const group = await startGroup(ann, [bob]);
    await say(ann, group, 'Before');
    await readsIn(bob, group, ['Before']);

    relay.be(mood);
    // All four start at once while the relay is in its mood, and are awaited only when it is calm
    // again. The two texts must succeed by themselves, while the two new names may be reported as
    // late.
    const changes = [
      say(ann, group, 'From Ann'),
      say(bob, group, 'From Bob'),
      soonOrLater(rename(ann, group, 'Rome')),
      soonOrLater(ann.core.account.profile.updateProfile({ name: 'Ann of Rome' })),
    ];
    // The relay has been in this mood for a while when it has refused something.
    await new Promise((resolve) => setTimeout(resolve, 1000));
    relay.be('calm');
    await Promise.all(changes);
    const texts = ['Before', 'From Ann', 'From Bob'];
    for (const person of [ann, bob]) {
      await readsIn(person, group, texts);
      await isNamed(person, group, 'Rome');
    }
    await vi.waitFor(async () => expect(await nameOf(ann, bob)).toBe('Ann of Rome'), 60_000);
  },
);

test.for([
  ['does not know its own address', 'restricted: wrong relay', false],
  ['is a day ahead', 'invalid: created_at is too far off', true],
] as const)(
  'on a relay that %s, people hear at once that no invitation can come',
  async ([, words, isAboutDate], { ann, relay }) => {
    // A returned frame goes on to the relay, `undefined` holds it back. So only the attempt to
    // authenticate is answered here, with `false` and the words of the row, while all else passes.
    relay.toRelay = (frame, answer) => {
      if (frame[0] !== 'AUTH') return frame;
      answer('OK', frame[1].id, false, words);
      return undefined;
    };
    await ann.enterCircle(relay.url);
    const { refusal } = ann.core.contacts;
    // “At once” means within five seconds. Of the two refusals, only the one about `created_at`
    // may count as a matter of the date.
    await vi.waitUntil(() => refusal.value, 5000);
    expect(refusesDate(refusal.value)).toBe(isAboutDate);
  },
);
