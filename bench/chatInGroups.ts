import type { Client } from '../src/app/Client.ts';
import type { ChatCoreManager } from '../src/chatcore/ChatCoreManager.ts';
import type { GroupDBISAR } from '../src/chatcore/chat/privateGroups/GroupDBISAR.ts';
import { coreSchema } from '../src/chatcore/coreSchema.ts';
import { Event } from '../src/nostr/Event.ts';
import { generateNewKeychain } from '../src/nostr/Keychain.ts';
import { KeySigner } from '../src/nostr/signers/KeySigner.ts';
import { DATABASE_KEY, enterCircle } from './enterCircle.ts';
import { medianTime, middleOf, RUNS, time } from './timing.ts';

const GROUPS = 20;
const MESSAGES = 100;
const ROUNDS = 3;
const CIRCLE = 'groups';
const nobody = async () => undefined;

/** Somebody whose app writes to the relay, and can be closed in between. */
class Member {
  /** Hears of every frame that leaves. */
  onFrame = (_frame: string) => {};
  /** Hears of every message that has come. */
  onMessage = () => {};
  private running: ChatCoreManager | undefined;

  private constructor(
    private readonly client: Client,
    readonly signer: KeySigner,
    private readonly relay: string,
  ) {}

  static async create(client: Client, relay: string): Promise<Member> {
    const { nostr } = client.needs;
    const signer = new KeySigner(await generateNewKeychain(nostr), nostr);
    const member = new Member(client, signer, relay);
    await member.enter();
    await member.core.circle.connect.waitForRelayConnection({ relay });
    return member;
  }

  get core(): ChatCoreManager {
    if (!this.running) throw new Error('Not in the circle');
    return this.running;
  }

  async enter(): Promise<void> {
    const { callBacks, needs } = this.client;
    const openSocket = async (url: string) => {
      const socket = await needs.openSocket(url);
      const send = socket.send.bind(socket);
      socket.send = (frame) => {
        this.onFrame(String(frame));
        send(frame);
      };
      return socket;
    };
    const groups = { ...callBacks.groups, groupMessageCallBack: () => this.onMessage() };
    const listening = { needs: { ...needs, openSocket }, callBacks: { ...callBacks, groups } };
    this.running = await enterCircle(listening, this.signer, this.relay, CIRCLE);
  }

  async leave(): Promise<void> {
    await this.running?.circle.close();
  }

  /** Once the invitation has come. */
  async join({ privateGroupId }: GroupDBISAR): Promise<void> {
    const { groups } = this.core;
    while (!groups.groups.has(privateGroupId)) await new Promise((resolve) => setTimeout(resolve));
    await groups.joinGroup(privateGroupId);
  }

  /** With people who exist only as keys, besides these. */
  async createGroup(size: number, ...others: Member[]): Promise<GroupDBISAR> {
    const strangers = await Promise.all(
      Array.from({ length: size - 1 - others.length }, () => this.newKey()),
    );
    for (const other of others) await this.meet(other.signer.publicKey, other);
    for (const stranger of strangers) await this.meet(stranger, this);
    const members = [...others.map(({ signer }) => signer.publicKey), ...strangers];
    const group = { name: 'Bench', members, admins: [this.signer.publicKey] };
    const made = await this.core.groups.createMLSGroup(group, nobody);
    if (!made) throw new Error('There is no key package');
    return made;
  }

  async newKey(): Promise<string> {
    return (await generateNewKeychain(this.client.needs.nostr)).public;
  }

  async meet(publicKey: string, { core }: Member): Promise<void> {
    const { engine } = core.circle;
    const made = await engine.createKeyPackageForEvent(publicKey, [], 'Sovna', 1_000_000_000);
    const { inviteLinks } = this.core.groups;
    await inviteLinks.handleOneTimeInviteLink(made.encoded_key_package, [], publicKey);
  }

  async say({ privateGroupId }: GroupDBISAR, content: string): Promise<void> {
    const { chat } = this.core.groups;
    const message = { privateGroupId, type: 'text', content } as const;
    const event = await chat.getSendPrivateGroupMessageEvent(message);
    const { status, message: reason } = await chat.sendPrivateGroupMessage(message, event);
    if (!status) throw new Error(`"${content.slice(0, 5)}" was not sent: ${reason}`);
  }
}

/** From the call of a screen to the relay, and from the relay to the screen. */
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
    await Promise.all([bob.join(group), cid.join(group)]);
    groups.push(group);
  }
  await cid.leave(); // from now on only Cid's engine reads
  const name = `${cid.signer.publicKey}-${CIRCLE}`;
  const { database, engine } = await client.needs.openStorage(name, DATABASE_KEY, coreSchema);

  const ratios: number[] = [];
  while (ratios.length < ROUNDS) {
    await bob.leave();
    const events: Event[] = [];
    ann.onFrame = (frame) => {
      const [type, event] = JSON.parse(frame);
      if (type === 'EVENT') events.push(Event.fromJson(event));
    };
    for (let i = 0; i < MESSAGES; i++)
      await Promise.all(groups.map((group) => ann.say(group, `${i} ${'x'.repeat(100)}`)));

    let missing = GROUPS * MESSAGES;
    const finished = new Promise<void>((resolve) => {
      bob.onMessage = () => --missing || resolve();
    });
    await bob.enter();
    const ours = await time(() => finished);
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
  const group = await ann.createGroup(size);
  const { engine } = ann.core.circle;
  const id = group.mlsGroupId ?? new Uint8Array();
  const sendings: number[] = [];
  while (sendings.length < RUNS) {
    const start = performance.now();
    const isWritten = new Promise<number>((resolve) => {
      ann.onFrame = (frame) => {
        if (frame.startsWith('["EVENT"')) resolve(performance.now() - start);
      };
    });
    await ann.say(group, 'Hello');
    sendings.push(await isWritten);
  }
  const inner = await Event.from({ kind: 9, content: 'Hello' }, ann.signer);
  const encrypting = await medianTime(() => engine.createMessageForGroup(id, inner));

  // Few: with many more than a hundred members an invitation does not fit in a message.
  const additions: number[] = [];
  while (additions.length < ROUNDS) {
    const newcomer = await ann.newKey();
    await ann.meet(newcomer, ann);
    const { groups } = ann.core;
    const add = () => groups.addMembersToPrivateGroup(group.privateGroupId, [newcomer], nobody);
    additions.push(await time(add));
  }
  const compare = (ours: number, theirs: number) =>
    `${ours.toFixed(1)} ms, the engine ${theirs.toFixed(1)} ms`;
  return [
    `from the send call to the event on its way, group of ${size}: ${compare(middleOf(sendings), encrypting)}`,
    `add somebody to a group of ${size}, until the relay has the invitation: ${middleOf(additions).toFixed(0)} ms`,
  ];
}
