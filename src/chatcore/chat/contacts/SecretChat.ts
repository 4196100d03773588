import { GIFT_WRAP } from '../../../nostr/codecs/chats/Nip59.ts';
import { type KeyExchangeSession, Nip101 } from '../../../nostr/codecs/chats/Nip101.ts';
import { Nip40 } from '../../../nostr/codecs/Nip40.ts';
import type { Event } from '../../../nostr/Event.ts';
import { expectSuccess } from '../../../nostr/expectSuccess.ts';
import { generateNewKeychain } from '../../../nostr/Keychain.ts';
import { PRIVATE_FILE, PRIVATE_TEXT } from '../../../nostr/signedKinds.ts';
import { trace } from '../../../nostr/trace.ts';
import type { Account } from '../../account/Account.ts';
import type { OpenCircle } from '../../circle/OpenCircle.ts';
import { put } from '../../common/database/recordType.ts';
import type { Followed } from '../../common/network/catchUp/Followed.ts';
import { RelayKind, receivingRelays } from '../../common/network/RelayKind.ts';
import { Turns } from '../../common/thread/Turns.ts';
import { fromPrivateMessage } from '../messages/fromPrivateMessage.ts';
import { ChatType, type MessageDBISAR } from '../messages/MessageDBISAR.ts';
import type { Messages } from '../messages/Messages.ts';
import {
  newSecretSession,
  SecretSessionDBISAR,
  SecretSessionStatus as Status,
} from './SecretSessionDBISAR.ts';

/** Gift wraps carry times of up to two days ago. */
const THREE_DAYS = 3 * 86_400;

export interface SecretChatCallBacks {
  /** The message can already be read from the database. */
  secretChatMessageCallBack(message: MessageDBISAR): void;
}

type Changes = Partial<SecretSessionDBISAR>;

/**
 * Chats of two who write with one key that only they have. Other apps and earlier versions begin them. Here people read
 * what is written there.
 */
export class SecretChat {
  /** By their ids. */
  private readonly sessions = new Map<string, SecretSessionDBISAR>();
  /**
   * The sessions as they were, by the key that their messages come from. An earlier key stays until the user leaves: what
   * was written with it may still be on its way.
   */
  private readonly byKey = new Map<string, SecretSessionDBISAR>();
  private readonly turns = new Turns();
  private feed: Followed | undefined;

  constructor(
    private readonly circle: OpenCircle,
    private readonly account: Account,
    private readonly messages: Messages,
    private readonly callBacks: SecretChatCallBacks,
  ) {}

  async init(): Promise<void> {
    const sessions = await this.circle.database.find(SecretSessionDBISAR);
    for (const session of sessions) this.add(session);
    this.feed = this.circle.catchUp.follow({
      kinds: [GIFT_WRAP],
      by: 'authors',
      sources: () => [...this.byKey.keys()],
      relayKinds: [...receivingRelays, RelayKind.secretChat],
      overlap: { entering: THREE_DAYS, returning: THREE_DAYS },
      turnOf: ({ pubkey }) => pubkey,
      receive: (wraps) => this.receive(wraps),
      caughtUp: () => this.messages.actions.caughtUp('secretChats'),
    });
  }

  /** Returns the other person, or nothing when this is no secret chat. */
  otherIn(sessionId: string): string | undefined {
    return this.sessions.get(sessionId)?.toPubkey;
  }

  /** Stores the request for a session. This app does not answer it. */
  async handleRequest(event: Event): Promise<void> {
    const request = Nip101.getRequest(event);
    const { sessionId, fromPubkey, fromAliasPubkey, createTime } = request;
    const { interval = 0, expiration = 0, relay = '' } = request;
    await this.turns.run(sessionId, async () => {
      if (this.sessions.has(sessionId)) return;
      const session = newSecretSession({
        sessionId,
        myPubkey: this.circle.signer.publicKey,
        toPubkey: fromPubkey,
        toAliasPubkey: fromAliasPubkey,
        interval,
        expiration,
        relay,
        lastUpdateTime: createTime,
        status: Status.requested,
      });
      await this.save(session);
    });
  }

  handleAccept(event: Event): Promise<void> {
    const step = Nip101.getAccept(event);
    return this.change(step, (session) => this.agree(session, step.fromAliasPubkey));
  }

  handleReject(event: Event): Promise<void> {
    return this.change(Nip101.getReject(event), async () => ({ status: Status.rejected }));
  }

  handleClose(event: Event): Promise<void> {
    return this.change(Nip101.getClose(event), async () => ({ status: Status.closed }));
  }

  /** Takes a new key of the other one, in an open session only: a stranger could open one that they have asked for. */
  handleUpdate(event: Event): Promise<void> {
    const step = Nip101.getUpdate(event);
    return this.change(step, async (session) => {
      if (!isOpen(session)) return undefined;
      const own = session.myAliasPrivkey ? {} : await this.update(session);
      return { ...own, ...(await this.agree({ ...session, ...own }, step.fromAliasPubkey)) };
    });
  }

  /** Changes a session. Only the other one can do so, with something newer than the last change. */
  private change(
    { sessionId, fromPubkey, createTime }: KeyExchangeSession,
    changesOf: (session: SecretSessionDBISAR) => Promise<Changes | undefined>,
  ): Promise<void> {
    return this.turns.run(sessionId, async () => {
      const session = this.sessions.get(sessionId);
      if (!session || session.status === Status.closed) return;
      if (fromPubkey !== session.toPubkey || createTime <= session.lastUpdateTime) return;
      const changes = await changesOf(session);
      if (changes) await this.save({ ...session, ...changes, lastUpdateTime: createTime });
    });
  }

  /** Computes the key that the two share: both come to the same one. */
  private async agree(
    { myAliasPrivkey }: SecretSessionDBISAR,
    toAliasPubkey: string,
  ): Promise<Changes> {
    const { nostr } = this.circle.needs;
    const shareSecretKey = await nostr.shareSecret(myAliasPrivkey, toAliasPubkey);
    const sharePubkey = await nostr.getPublicKey(shareSecretKey);
    return { toAliasPubkey, shareSecretKey, sharePubkey, status: Status.active };
  }

  /** Makes a new key of the user for the session, and sends it to the other one. */
  private async update({ sessionId, toPubkey: receiver }: SecretSessionDBISAR): Promise<Changes> {
    const { needs, signer } = this.circle;
    const alias = await generateNewKeychain(needs.nostr);
    const event = await Nip101.update({ aliasPubkey: alias.public, receiver, sessionId }, signer);
    expectSuccess(await this.account.delivery.deliver(event, receiver));
    return { myAliasPubkey: alias.public, myAliasPrivkey: alias.private };
  }

  private async save(session: SecretSessionDBISAR): Promise<void> {
    await this.circle.database.write(put(SecretSessionDBISAR, session));
    this.add(session);
    this.feed?.renew();
  }

  /** Connects to the relay of an open session. A request alone must not make the app call a relay. */
  private add(session: SecretSessionDBISAR): void {
    const { sessionId, sharePubkey, relay, toPubkey } = session;
    this.sessions.set(sessionId, session);
    if (!isOpen(session) || !sharePubkey) return;
    this.byKey.set(sharePubkey, session);
    const { connect, work } = this.circle;
    const connecting = connect.connect(relay, RelayKind.secretChat);
    work.start('Connecting to the relay of a secret chat', connecting);
    work.start('Learning who is in a secret chat', this.account.getUserInfo(toPubkey));
  }

  /** The wraps of one call were all written with the same key. */
  private async receive(wraps: Event[]): Promise<void> {
    const session = this.byKey.get(wraps[0]?.pubkey ?? '');
    if (!session) return;
    const opened = await this.circle.needs.nostr.openGiftWraps(wraps, session.shareSecretKey);
    const events = opened.flatMap((one) => ('event' in one ? [one.event] : []));
    await Promise.all(events.map((event) => this.handleSecretMessage(session.sessionId, event)));
  }

  private async handleSecretMessage(sessionId: string, event: Event): Promise<void> {
    if (!this.isMessageIn(event, this.sessions.get(sessionId)))
      return trace('dropped', event, 'it is no message of this secret chat');
    if (Nip40.expired(event)) return trace('dropped', event, 'its time is over');
    const decoded = await fromPrivateMessage(event, this.circle.signer);
    if (!decoded) return;
    const place = { groupId: sessionId, receiver: '', chatType: ChatType.secretChat };
    const message = { ...decoded, ...place };
    if (await this.messages.addMessage(message)) this.callBacks.secretChatMessageCallBack(message);
  }

  /** Whether one of the two has written the message, and before the session ended. */
  private isMessageIn({ kind, pubkey, createdAt }: Event, session?: SecretSessionDBISAR): boolean {
    if (!session || ![PRIVATE_TEXT, PRIVATE_FILE].includes(kind)) return false;
    const people = [session.toPubkey, this.circle.signer.publicKey];
    return people.includes(pubkey) && (isOpen(session) || createdAt <= session.lastUpdateTime);
  }
}

function isOpen({ status }: SecretSessionDBISAR): boolean {
  return status === Status.active || status === Status.updating;
}
