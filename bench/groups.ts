/*
 * Measures group messaging against bare calls that run in a worker. Two devices, each with a
 * storage of its own, first read a backlog: one writes to many small groups, the other processes
 * everything at once. Then the first device alone writes, adds somebody and renames in a small and
 * in a large group. Groups are always created before the clock starts.
 */
import type { Host } from '../src/app/Host.ts';
import type { CircleStorage } from '../src/chatcore/common/database/CircleStorage.ts';
import { put, schemaOf } from '../src/chatcore/common/database/recordType.ts';
import type { ProcessAnswer } from '../src/mls/MlsEngine.ts';
import { Nip104 } from '../src/nostr/codecs/chats/Nip104.ts';
import { Event } from '../src/nostr/Event.ts';
import { generate64RandomHexChars, generateNewKeychain } from '../src/nostr/Keychain.ts';
import { KeySigner } from '../src/nostr/signers/KeySigner.ts';
import { reach } from '../src/platform/threads/remote.ts';
import type { BareGroups } from './bareGroupsWorker.ts';
import { Message, messages } from './Message.ts';
import { medianTime, middleOf, time } from './timing.ts';

/**
 * 20 groups with 100 messages each make the 2,000 messages that the result line of `readBacklog`
 * names.
 */
const GROUPS = 20;
const MESSAGES = 100;
const ROUNDS = 3;
const MANY_YEARS = 1_000_000_000;

/** Somebody with a storage as the app has it: the engine behind a port, and files on disk. */
class Device {
  private constructor(
    readonly signer: KeySigner,
    readonly storage: CircleStorage,
  ) {}

  /**
   * The storage is named after a newly made public key, so two devices in one run do not share a
   * database.
   */
  static async create({ threads, storage }: Host): Promise<Device> {
    const signer = new KeySigner(
      await generateNewKeychain(threads.runOtherTask),
      threads.runOtherTask,
    );
    const tables = [schemaOf(Message)];
    const name = `bench-${signer.publicKey}`;
    return new Device(signer, await storage.openStorage(name, 'a1'.repeat(32), tables));
  }

  /**
   * The key package is made by this device's engine for whatever key is passed. That is how
   * `createGroup` and `useGroup` get packages for people who have no device.
   */
  async keyPackageOf(publicKey: string): Promise<string> {
    const { engine } = this.storage;
    const made = await engine.createKeyPackageForEvent(publicKey, [], '', MANY_YEARS);
    return made.encoded_key_package;
  }

  /** Creates a group with this member, `others`, and people who exist only as keys. */
  async createGroup(size: number, ...others: Device[]): Promise<Uint8Array> {
    const { engine } = this.storage;
    const me = this.signer.publicKey;
    // `size` counts the creator too. A size of 100 without others gives 99 strangers, and a size
    // of 2 with one other gives none.
    const strangers = Array.from({ length: size - 1 - others.length }, generate64RandomHexChars);
    const members = [...others.map(({ signer }) => signer.publicKey), ...strangers];
    // Keeps the order of `members`, real devices first, so that package and key at the same index
    // belong to the same person.
    const keyPackages = await Promise.all([
      ...others.map((other) => other.keyPackageOf(other.signer.publicKey)),
      ...strangers.map((stranger) => this.keyPackageOf(stranger)),
    ]);
    const answer = await engine.createGroup('', '', keyPackages, members, me, [me], []);
    const groupId = Uint8Array.from(answer.mls_group_id.value.vec);
    const { welcomes } = await engine.getUnsent(groupId);
    // Welcomes are matched to devices by index, which works because `others` lead the list of
    // members. The strangers' welcomes stay unused, as nobody is there to join.
    for (const [i, other] of others.entries()) {
      const welcome = welcomes[i]?.welcome_message;
      if (!welcome) throw new Error('Nobody is invited');
      const event = Nip104.encodeWelcomeEvent({ welcome, relays: [] }, this.signer);
      await other.storage.engine.joinGroupFromWelcome(event);
    }
    return groupId;
  }

  /**
   * Returns the finished event, for a reader to process later. One message record is handed over
   * to be stored alongside, so the time includes a database write as well as the encryption.
   */
  async write(groupId: Uint8Array, content: string): Promise<Event> {
    const inner = await Event.from({ kind: 9, content }, this.signer);
    const alongside = () => [put(Message, ...messages(1))];
    const { engine } = this.storage;
    return (await engine.createMessageForGroup(groupId, inner, undefined, alongside)).event;
  }
}

export async function groups(host: Host): Promise<string[]> {
  const worker = new Worker(new URL('./bareGroupsWorker.ts', import.meta.url), { type: 'module' });
  const bare = reach<BareGroups>(worker);
  const [ann, bob] = [await Device.create(host), await Device.create(host)];
  const lines = [await readBacklog(ann, bob, bare)];
  // The sizes run one after the other, so their timings do not disturb each other. Each adds three
  // lines to the one from the backlog, seven in all.
  for (const size of [2, 100]) lines.push(...(await useGroup(size, ann, bare)));
  worker.terminate();
  for (const { storage } of [ann, bob]) await storage.database.close();
  return lines;
}

async function readBacklog(ann: Device, bob: Device, bare: BareGroups): Promise<string> {
  const texts = Array.from({ length: MESSAGES }, (_, i) => `${i} ${'x'.repeat(100)}`);
  // One bare group of two members serves all rounds, while the app's side gets new groups in every
  // round.
  await bare.begin(2);
  const ratios: number[] = [];
  while (ratios.length < ROUNDS) {
    const backlogs: Event[][] = [];
    while (backlogs.length < GROUPS) {
      const group = await ann.createGroup(2, bob);
      const events: Event[] = [];
      for (const text of texts) events.push(await ann.write(group, text));
      // Turned round, so the engine receives the newest message first and cannot count on the
      // order of writing.
      backlogs.push(events.reverse());
    }
    // The bare side encrypts its 100 texts once per round, before either clock starts.
    await bare.write(texts.map((text) => JSON.stringify(text)));
    const { engine } = bob.storage;
    // Gives the engine one message record for each answer, so storing what was read belongs to the
    // measured time.
    const record = (answers: ProcessAnswer[]) => [put(Message, ...messages(answers.length))];
    const ours = await time(() =>
      Promise.all(backlogs.map((events) => engine.processMessageForGroup(events, record))),
    );
    // Reads the same 100 texts once per group, 20 times in all, to match the 2,000 messages on the
    // app's side.
    const theirs = await time(async () => {
      for (let group = 0; group < GROUPS; group++) await bare.read();
    });
    ratios.push(ours / theirs);
  }
  const times = middleOf(ratios).toFixed(2);
  return `read 2,000 messages of 20 groups: ${times} times the bare decryption`;
}

/**
 * Both sides work on a group of the same size at the start. The app's group is then used for all
 * three measurements, so the order matters: writing comes first, while the group still has exactly
 * `size` members.
 */
async function useGroup(size: number, ann: Device, bare: BareGroups): Promise<string[]> {
  const { engine } = ann.storage;
  const group = await ann.createGroup(size);
  await bare.begin(size);
  const writing = await medianTime(() => ann.write(group, 'hello'));
  const bareWriting = await medianTime(() => bare.write(['hello']));
  // Each run adds another person, so the group grows while it is measured. The time covers making
  // the key, its package, the change itself and finishing the commit that waits to be sent.
  const adding = await medianTime(async () => {
    const newcomer = generate64RandomHexChars();
    await engine.addMembers(group, [await ann.keyPackageOf(newcomer)], [newcomer]);
    const { commit } = await engine.getUnsent(group);
    if (commit) await engine.finishCommit(group, commit, false);
  });
  // Counts up so that each run sets a name that differs from the last: Name 1, Name 2 and so on.
  let name = 0;
  const renaming = await medianTime(async () => {
    await engine.renameGroup(group, `Name ${++name}`);
    const { commit } = await engine.getUnsent(group);
    if (commit) await engine.finishCommit(group, commit, false);
  });
  const bareAdding = await medianTime(() => bare.add());
  const compare = (ours: number, theirs: number) =>
    `${ours.toFixed(1)} ms, the bare calls ${theirs.toFixed(1)} ms`;
  return [
    `write a message in a group of ${size}: ${compare(writing, bareWriting)}`,
    `add somebody to a group of ${size}: ${compare(adding, bareAdding)}`,
    `rename a group of ${size}: ${renaming.toFixed(1)} ms`,
  ];
}
