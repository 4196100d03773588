import { currentUnixTimestampSeconds } from '../../../nostr/currentUnixTimestampSeconds.ts';
import { CALL_SIGNAL } from '../../../nostr/signedKinds.ts';
import type { CallMedia } from '../../../platform/CallLine.ts';
import type { OpenCircle } from '../../circle/OpenCircle.ts';
import { believableTime } from '../../common/believableTime.ts';
import { put, remove, update } from '../../common/database/recordType.ts';
import { ChatType, MessageDBISAR, newMessage } from '../messages/MessageDBISAR.ts';
import type { Messages } from '../messages/Messages.ts';
import { MessageType } from '../messages/MessageType.ts';
import type { GroupsCallBacks, HandledEvents } from '../privateGroups/GroupParts.ts';
import type { Groups } from '../privateGroups/Groups.ts';
import { CallMessage, CallMessageState, callContent } from './CallMessage.ts';
import type { CallSignal } from './CallSignal.ts';
import { followSignal, type KnownCall } from './followSignal.ts';

const { answer, disconnect, timeout } = CallMessageState;
/** So many calls that were not over get a line when the app starts. Some people have one; a program can leave thousands. */
const MOST_OPEN = 100;
const IS_THIS = 'WHERE offerId = ?';

interface FollowedCall extends HandledEvents {
  /** The call was not known before, and is not over yet. */
  readonly isNew: boolean;
}

/**
 * What becomes of the calls in one circle. Each is stored from its first signal on, and is a line in the chat once it is
 * over: both devices write their own.
 */
export class CallJournal {
  /** In milliseconds, by a clock that nobody can set. */
  private readonly connectedSince = new Map<string, number>();
  /**
   * In milliseconds: how long the calls were that are over. When both hang up at once, the other one's time may come while
   * the call's line is on its way.
   */
  private readonly durations = new Map<string, number>();
  /** The lines that the screens have heard of. */
  private readonly told = new Set<string>();

  constructor(
    private readonly circle: OpenCircle,
    private readonly groups: Groups,
    private readonly messages: Messages,
    private readonly callBacks: GroupsCallBacks,
  ) {}

  /** Ends the calls that were not over when the app was closed. */
  async endOld(): Promise<void> {
    const { database } = this.circle;
    const isInChat = 'WHERE privateGroupId IN (SELECT privateGroupId FROM GroupDBISAR)';
    const newest = `ORDER BY startTime DESC LIMIT ${MOST_OPEN}`;
    const calls = await database.find(CallMessage, `${isInChat} ${newest}`);
    if (!calls.length) return;
    const lines = calls.map((call) => {
      const isMissed = call.state !== answer;
      const state = isMissed ? timeout : disconnect;
      return this.newLine({ call: { ...call, state }, isOver: true, isMissed }, call.startTime);
    });
    const wanted = lines.filter((line) => this.messages.hasRoomFor(line));
    // On a full device the calls wait for the next start. The user can enter the circle all the same.
    await database
      .write(put(MessageDBISAR, ...wanted), remove(CallMessage, ''))
      .catch(console.error);
  }

  /** From now on the two hear each other. */
  connected(offerId: string): void {
    this.connectedSince.set(offerId, performance.now());
  }

  /** Deletes a call that leaves no line. */
  async forget(offerId: string): Promise<void> {
    await this.circle.database.write(remove(CallMessage, IS_THIS, [offerId]));
  }

  /** Takes a signal that this device sends. */
  async note(signal: CallSignal): Promise<void> {
    const { tell, writes } = await this.follow(signal.offerId, [signal]);
    await this.circle.database.write(...writes);
    tell();
  }

  /** `signals` are of one call, and came together. */
  async follow(offerId: string, signals: CallSignal[]): Promise<FollowedCall> {
    const { database } = this.circle;
    const [running] = await database.find(CallMessage, IS_THIS, [offerId]);
    const [line] = await database.find(MessageDBISAR, 'WHERE messageId = ?', [offerId]);
    const known = running
      ? { call: running, isOver: false, isMissed: false }
      : line && fromLine(line);
    const now = currentUnixTimestampSeconds();
    const next = signals.reduce((call, signal) => followSignal(call, signal, now), known);
    const ownDuration = line ? durationIn(line) : this.durationOf(offerId);
    const isHere = (signal: CallSignal) => signal.privateGroupId === known?.call.privateGroupId;
    // If the app was closed in the middle, only the other one knows how long it was.
    const wasCut = line?.type === MessageType.call && known?.call.state === disconnect;
    const hasBegun = ownDuration !== undefined || wasCut;
    const duration = hasBegun ? shortest(ownDuration, signals.filter(isHere)) : undefined;
    const isCorrected = line !== undefined && duration !== ownDuration;

    if (!next || (next === known && !isCorrected))
      return { isNew: false, writes: [], tell: () => {} };
    if (!next.isOver) {
      const { state } = next.call;
      // The user may hang up at this moment and delete the call: an update does not bring it back.
      const write = running
        ? update(CallMessage, { state }, IS_THIS, [offerId])
        : put(CallMessage, next.call);
      return { isNew: !known, writes: [write], tell: () => {} };
    }
    const { durations } = this;
    if (duration) durations.set(offerId, Math.min(duration, durations.get(offerId) ?? duration));
    const time = await this.timeOf(signals);
    return { isNew: false, ...this.end(this.newLine(next, time, durations.get(offerId)), line) };
  }

  /** Puts a line into the chat in the place of the call. If there is one already, only what it says changes. */
  private end(newLine: MessageDBISAR, line?: MessageDBISAR): HandledEvents {
    const { decryptContent, messageId } = newLine;
    const ended = { ...newLine, ...line, decryptContent };
    const forget = remove(CallMessage, IS_THIS, [messageId]);
    if (!line && !this.messages.hasRoomFor(ended)) return { writes: [forget], tell: () => {} };
    return {
      writes: [put(MessageDBISAR, ended), forget],
      tell: () => this.tell(ended, line !== undefined),
    };
  }

  private tell(line: MessageDBISAR, isKnown: boolean): void {
    const { messageId } = line;
    if (isKnown || this.told.has(messageId))
      this.callBacks.groupMessageUpdateCallBack(line, messageId);
    else this.callBacks.groupMessageCallBack(line);
    this.told.add(messageId);
  }

  /** A call that the user was there for stands below everything that they have read by then. */
  private async timeOf(signals: CallSignal[]): Promise<number> {
    const last = signals.at(-1);
    if (!last?.isLive) return believableTime(last?.time ?? 0);
    return this.groups.chat.nextTime(last.privateGroupId);
  }

  /** In milliseconds, until now. */
  private durationOf(offerId: string): number | undefined {
    const since = this.connectedSince.get(offerId);
    return since && Math.round(performance.now() - since);
  }

  private newLine(
    { call, isMissed }: KnownCall,
    createTime: number,
    duration?: number,
  ): MessageDBISAR {
    const { offerId, privateGroupId, sender } = call;
    const media = call.media as CallMedia;
    const state = call.state as CallMessageState;
    return newMessage({
      messageId: offerId,
      sender,
      groupId: privateGroupId,
      kind: CALL_SIGNAL,
      createTime,
      read: !isMissed || sender === this.circle.signer.publicKey,
      decryptContent: callContent.write({ state, duration, media }),
      type: MessageType.call,
      chatType: ChatType.privateGroup,
    });
  }
}

function durationIn({ decryptContent, type }: MessageDBISAR): number | undefined {
  return type === MessageType.call ? callContent.read(decryptContent)?.duration : undefined;
}

/**
 * Each device tells at the end how long it has heard the other one. The one without a network has counted on, so the
 * shortest time is right.
 */
function shortest(own: number | undefined, signals: CallSignal[]): number | undefined {
  const ends = signals.filter(({ state }) => state === 'disconnect');
  const told = ends.map(({ body }) => Number(body.duration)).filter((one) => one > 0);
  const known = own === undefined ? told : [own, ...told];
  return known.length ? Math.min(...known) : undefined;
}

/** Another message may have the call's id. It counts as a call that is over, so that no signal changes it. */
function fromLine({ messageId, groupId, ...line }: MessageDBISAR): KnownCall {
  const { createTime: startTime, decryptContent, read, sender } = line;
  const content = line.type === MessageType.call ? callContent.read(decryptContent) : undefined;
  const { state, media } = content ?? { state: disconnect, media: 'audio' };
  const call = { offerId: messageId, privateGroupId: groupId, sender, startTime, state, media };
  return { call, isOver: true, isMissed: !read };
}
