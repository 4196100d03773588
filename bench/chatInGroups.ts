/*
 * Measures group chats in both directions against the bare engine. One member writes throughout:
 * first to two others, of whom one returns with the whole app while the other's storage is read by
 * the engine alone, then to groups of strangers of different sizes. What the writer sends is
 * caught from its frames, so that app and engine read the very same events.
 */
import type { Client } from '../src/app/Client.ts';
import type { GroupDBISAR } from '../src/chatcore/chat/privateGroups/GroupDBISAR.ts';
import { coreSchema } from '../src/chatcore/coreSchema.ts';
import { Event } from '../src/nostr/Event.ts';
import { DATABASE_KEY } from './enterCircle.ts';
import { CIRCLE, Member } from './Member.ts';
import { medianTime, middleOf, RUNS, time } from './timing.ts';

const GROUPS = 20;
const MESSAGES = 100;
const ROUNDS = 3;
const nobody = async () => undefined;

/** Measures the way from a screen to the relay, and from the relay to a screen. */
export async function chatInGroups(client: Client, [relay = '']: string[]): Promise<string[]> {
  const ann = await Member.create(client, relay);
  const lines = [await readBacklog(client, relay, ann)];
  for (const size of [2, 100]) lines.push(...(await useGroup(ann, size)));
  await ann.leave();
  return lines;
}

async function readBacklog(client: Client, relay: string, ann: Member): Promise<string> {
  const [bob, cid] = [await Member.create(client, relay), await Member.create(client, relay)];
  const groups: GroupDBISAR[] = [];
  while (groups.length < GROUPS) {
    const group = await ann.createGroup(3, bob, cid);
    // Both join before anything is written, so that each of them can read every message.
    await Promise.all([bob.join(group), cid.join(group)]);
    groups.push(group);
  }
  await cid.leave(); // from now on only Cid's engine reads
  // Opens storage under Cid's key and circle, and only after Cid's app has left it.
  const name = `${cid.signer.publicKey}-${CIRCLE}`;
  const { database, engine } = await client.needs.openStorage(name, DATABASE_KEY, coreSchema);

  const ratios: number[] = [];
  while (ratios.length < ROUNDS) {
    // Away while the messages are written, so they wait on the relay. Each round writes new ones,
    // as both readers have had the earlier ones.
    await bob.leave();
    const events: Event[] = [];
    // Collects the events of this round only, for the engine to read below.
    ann.onFrame = (frame) => {
      const [type, event] = JSON.parse(frame);
      if (type === 'EVENT') events.push(Event.fromJson(event));
    };
    // One message to each group at a time: 100 turns through 20 groups make 2,000.
    for (let i = 0; i < MESSAGES; i++)
      await Promise.all(groups.map((group) => ann.say(group, `${i} ${'x'.repeat(100)}`)));

    // The count is set up before Bob enters, so messages that come during the entering are not
    // missed.
    let missing = GROUPS * MESSAGES;
    const finished = new Promise<void>((resolve) => {
      bob.onMessage = () => --missing || resolve();
    });
    await bob.enter();
    // The clock starts once Bob has entered, and stops at the last of the 2,000 messages.
    const ours = await time(() => finished);
    // Picks each group's events by the value of their first tag. The groups run side by side, and
    // sorting the events out is part of the time.
    const theirs = await time(() =>
      Promise.all(
        groups.map(({ groupId }) =>
          engine.processMessageForGroup(events.filter(({ tags }) => tags[0]?.[1] === groupId)),
        ),
      ),
    );
    ratios.push(ours / theirs);
  }
  await Promise.all([bob.leave(), database.close()]);
  const times = middleOf(ratios).toFixed(2);
  return `return to 2,000 messages of 20 groups: ${times} times the engine's reading`;
}

async function useGroup(ann: Member, size: number): Promise<string[]> {
  // No real members besides Ann: a size of 100 means 99 strangers, so nobody else reads along.
  const group = await ann.createGroup(size);
  const { engine } = ann.core.circle;
  const id = group.mlsGroupId ?? new Uint8Array();
  const sendings: number[] = [];
  while (sendings.length < RUNS) sendings.push(await ann.timeToFrame(group));
  const inner = await Event.from({ kind: 9, content: 'Hello' }, ann.signer);
  // The engine's share of a sending: it only encrypts an event with the same text, and nothing
  // goes to the relay.
  const encrypting = await medianTime(() => engine.createMessageForGroup(id, inner));

  // Only few: with many more than a hundred members, an invitation does not fit into a message.
  const additions: number[] = [];
  while (additions.length < ROUNDS) {
    // A new key with its key package ready before the clock starts. Each round leaves the group
    // one larger, so three rounds take 100 members to 103.
    const newcomer = await ann.newKey();
    await ann.meet(newcomer, ann);
    const { groups } = ann.core;
    const add = () => groups.addMembersToPrivateGroup(group.privateGroupId, [newcomer], nobody);
    additions.push(await time(add));
  }
  // Turns 12.34 and 5 into "12.3 ms, the engine 5.0 ms".
  const compare = (ours: number, theirs: number) =>
    `${ours.toFixed(1)} ms, the engine ${theirs.toFixed(1)} ms`;
  return [
    `from the send call to the event on its way, group of ${size}: ${compare(middleOf(sendings), encrypting)}`,
    `add somebody to a group of ${size}, until the relay has the invitation: ${middleOf(additions).toFixed(0)} ms`,
  ];
}
