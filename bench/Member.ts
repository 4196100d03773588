/*
 * Plays one app user in the benchmarks: it runs a real chat core against a relay and lets a caller
 * watch the frames that leave and the messages that arrive. Entering the circle wraps the client's
 * socket opener and one of its callbacks, so both hooks can be swapped at any moment without
 * entering again. Everything else goes through the core that the last entering has left behind, so
 * a member has to be in the circle before it can join, create or write.
 */
import type { Client } from '../src/app/Client.ts';
import type { ChatCoreManager } from '../src/chatcore/ChatCoreManager.ts';
import type { GroupDBISAR } from '../src/chatcore/chat/privateGroups/GroupDBISAR.ts';
import { generateNewKeychain } from '../src/nostr/Keychain.ts';
import { KeySigner } from '../src/nostr/signers/KeySigner.ts';
import { enterCircle } from './enterCircle.ts';

/**
 * The circle in which each member runs. The benchmark that opens a member's storage directly
 * builds its name from the public key and this value, so both have to use the same constant.
 */
export const CIRCLE = 'groups';
const nobody = async () => undefined;

/** Somebody whose app writes to the relay, and can be closed in between. */
export class Member {
  /** Called for each frame that leaves. */
  onFrame = (_frame: string) => {};
  /** Called for each message that has come. */
  onMessage = () => {};
  /**
   * Set by each `enter`. `leave` closes it but does not clear it, so it stays until the next
   * `enter` puts a new one in its place.
   */
  private running: ChatCoreManager | undefined;

  /**
   * Private because a member is of use only after the asynchronous steps of `create`.
   */
  private constructor(
    private readonly client: Client,
    readonly signer: KeySigner,
    private readonly relay: string,
  ) {}

  /**
   * Makes somebody with fresh keys. The wait for the relay is here because `enter` alone does not
   * wait for it.
   */
  static async create(client: Client, relay: string): Promise<Member> {
    const { nostr } = client.needs;
    const signer = new KeySigner(await generateNewKeychain(nostr), nostr);
    const member = new Member(client, signer, relay);
    await member.enter();
    await member.core.circle.connect.waitForRelayConnection({ relay });
    return member;
  }

  /**
   * Throws before the first `enter`, so callers need no check of their own.
   */
  get core(): ChatCoreManager {
    if (!this.running) throw new Error('Not in the circle');
    return this.running;
  }

  /**
   * Can be called again after `leave`: signer, relay and circle stay the same, so the same person
   * comes back.
   */
  async enter(): Promise<void> {
    const { callBacks, needs } = this.client;
    const openSocket = async (url: string) => {
      const socket = await needs.openSocket(url);
      // Bound before it is replaced. Looked up later, `send` would be the wrapper itself and call
      // itself without end.
      const send = socket.send.bind(socket);
      socket.send = (frame) => {
        this.onFrame(String(frame));
        send(frame);
      };
      return socket;
    };
    // Looks `onMessage` up at each call, so a handler set after entering still takes effect.
    const groups = { ...callBacks.groups, groupMessageCallBack: () => this.onMessage() };
    // Copies, because several members share one client and must not hear each other's frames.
    const listening = { needs: { ...needs, openSocket }, callBacks: { ...callBacks, groups } };
    this.running = await enterCircle(listening, this.signer, this.relay, CIRCLE);
  }

  async leave(): Promise<void> {
    await this.running?.circle.close();
  }

  /** Joins a group as soon as the invitation has come. */
  async join({ privateGroupId }: GroupDBISAR): Promise<void> {
    const { groups } = this.core;
    // A timer rather than a resolved promise, so that socket events get their turn between two
    // looks.
    while (!groups.groups.has(privateGroupId)) await new Promise((resolve) => setTimeout(resolve));
    await groups.joinGroup(privateGroupId);
  }

  /** Creates a group with `others` and people who exist only as keys. Resolves when it has caught up. */
  async createGroup(size: number, ...others: Member[]): Promise<GroupDBISAR> {
    // The creator counts too: a size of 100 without others makes 99 strangers, and a size of 3
    // with two others makes none.
    const strangers = await Promise.all(
      Array.from({ length: size - 1 - others.length }, () => this.newKey()),
    );
    // Each real member's own engine makes the key package, so that it can open the invitation
    // later. Strangers have no engine, so the creator's makes theirs.
    for (const other of others) await this.meet(other.signer.publicKey, other);
    for (const stranger of strangers) await this.meet(stranger, this);
    const members = [...others.map(({ signer }) => signer.publicKey), ...strangers];
    const group = { name: 'Bench', members, admins: [this.signer.publicKey] };
    const { groups } = this.core;
    const made = await groups.createMLSGroup(group, nobody);
    if (!made) throw new Error('There is no key package');
    while (!groups.hasCaughtUp(made)) await new Promise((resolve) => setTimeout(resolve));
    return made;
  }

  async newKey(): Promise<string> {
    return (await generateNewKeychain(this.client.needs.nostr)).public;
  }

  /**
   * Has the engine of the given member make a key package for the key, and hands it to this member
   * as if it came from an invite link. Without that, this member could not invite the key.
   */
  async meet(publicKey: string, { core }: Member): Promise<void> {
    const { engine } = core.circle;
    const made = await engine.createKeyPackageForEvent(publicKey, [], 'Sovna', 1_000_000_000);
    const { inviteLinks } = this.core.groups;
    await inviteLinks.handleOneTimeInviteLink(made.encoded_key_package, [], publicKey);
  }

  /**
   * Throws when the relay side reports no success, so a lost message cannot pass for a fast one.
   * The error quotes only the first five characters.
   */
  async say({ privateGroupId }: GroupDBISAR, content: string): Promise<void> {
    const { chat } = this.core.groups;
    const message = { privateGroupId, type: 'text', content } as const;
    const event = await chat.getSendPrivateGroupMessageEvent(message);
    const { status, message: reason } = await chat.sendPrivateGroupMessage(message, event);
    if (!status) throw new Error(`"${content.slice(0, 5)}" was not sent: ${reason}`);
  }

  /** Returns the milliseconds from the send call to the message on its way. */
  async timeToFrame(group: GroupDBISAR): Promise<number> {
    const start = performance.now();
    // Listens before sending, as the frame may leave before `say` resolves. This replaces any
    // earlier `onFrame`, and only the first event frame sets the time.
    const isWritten = new Promise<number>((resolve) => {
      this.onFrame = (frame) => {
        if (frame.startsWith('["EVENT"')) resolve(performance.now() - start);
      };
    });
    await this.say(group, 'Hello');
    return isWritten;
  }
}
