import { Nip25 } from '../../../nostr/codecs/notes/Nip25.ts';
import type { Event } from '../../../nostr/Event.ts';
import type { OpenCircle } from '../../circle/OpenCircle.ts';
import { Records } from '../../common/database/Records.ts';
import { remove } from '../../common/database/recordType.ts';
import { NoteDBISAR, noteDBFromReactions } from '../../moment/NoteDBISAR.ts';
import { ZapRecordsDBISAR } from '../../moment/ZapRecordsDBISAR.ts';
import { SecretSessionDBISAR } from '../contacts/SecretSessionDBISAR.ts';
import { GroupDBISAR } from '../privateGroups/GroupDBISAR.ts';
import { ChatType, type MessageDBISAR } from './MessageDBISAR.ts';

/** For one message: more than a large group needs. One person could send thousands, and all are read whenever it is shown. */
const MOST_ACTIONS = 300;

/** The services that bring messages. */
const sources = ['contacts', 'groups', 'secretChats'] as const;

/** What people do with messages: they react to them, and pay for them. */
export class MessageActions {
  private readonly complete = new Set<string>();
  private readonly groups: Records<typeof GroupDBISAR.fields>;
  private readonly secretSessions: Records<typeof SecretSessionDBISAR.fields>;

  constructor(
    private readonly circle: OpenCircle,
    private readonly messages: Records<typeof MessageDBISAR.fields>,
    private readonly notes: Records<typeof NoteDBISAR.fields>,
    private readonly zapRecords: Records<typeof ZapRecordsDBISAR.fields>,
    private readonly tell: (message: MessageDBISAR) => void,
  ) {
    this.groups = new Records(circle.database, GroupDBISAR);
    this.secretSessions = new Records(circle.database, SecretSessionDBISAR);
  }

  /** Call it when `source` has read what was missed. After the last one, early reactions are linked to their messages. */
  caughtUp(source: (typeof sources)[number]): void {
    this.complete.add(source);
    if (this.complete.size === sources.length)
      this.circle.work.start('Linking early reactions', this.refindActionsFromDB());
  }

  async handleReactionEvent(event: Event, isPrivate = false): Promise<void> {
    const note = { ...noteDBFromReactions(Nip25.decode(event)), private: isPrivate };
    await this.notes.add(note);
    await this.linkReaction(note);
  }

  /** Returns whether the money was for a message. */
  async handleZapRecord(zap: ZapRecordsDBISAR): Promise<boolean> {
    await this.zapRecords.add(zap);
    return this.linkZap(zap);
  }

  private async refindActionsFromDB(): Promise<void> {
    const { database } = this.circle;
    const isStored = 'IN (SELECT messageId FROM MessageDBISAR)';
    const [notes, zaps] = await Promise.all([
      database.find(NoteDBISAR, `WHERE findEvent = 0 AND reactedId ${isStored}`),
      database.find(ZapRecordsDBISAR, `WHERE findEvent = 0 AND eventId ${isStored}`),
    ]);
    await Promise.all([
      ...notes.map((note) => this.linkReaction(note)),
      ...zaps.map((zap) => this.linkZap(zap)),
    ]);
    if (!notes.length) return;
    // Who is in each chat is known by now. What others have sent would be read again at each start.
    const ids = JSON.stringify(notes.map(({ noteId }) => noteId));
    const isFromOutside = 'WHERE findEvent = 0 AND noteId IN (SELECT value FROM json_each(?))';
    await database.write(remove(NoteDBISAR, isFromOutside, [ids]));
  }

  private async linkReaction({ noteId, reactedId, author }: NoteDBISAR): Promise<void> {
    const message = await this.messages.get(reactedId);
    if (!message || !(await this.isInChat(author, message))) return;
    if (await this.attach(reactedId, 'reactionEventIds', noteId))
      await this.notes.change(noteId, { findEvent: true });
  }

  /** People who were removed from a group still know its messages. Public chats have no members: anybody may react. */
  private async isInChat(
    person: string,
    { chatType, groupId, sender, receiver }: MessageDBISAR,
  ): Promise<boolean> {
    if (chatType === ChatType.channel || chatType === ChatType.relayGroup) return true;
    const group = groupId ? await this.groups.get(groupId) : undefined;
    if (group) return group.members.includes(person);
    const secretSession = groupId ? await this.secretSessions.get(groupId) : undefined;
    const { publicKey: me } = this.circle.signer;
    return [me, sender, receiver, secretSession?.toPubkey].includes(person);
  }

  private async linkZap({ bolt11, eventId }: ZapRecordsDBISAR): Promise<boolean> {
    const isFound = await this.attach(eventId, 'zapEventIds', bolt11);
    if (isFound) await this.zapRecords.change(bolt11, { findEvent: true });
    return isFound;
  }

  /** Returns whether the message is there. */
  private async attach(
    messageId: string,
    list: 'reactionEventIds' | 'zapEventIds',
    id: string,
  ): Promise<boolean> {
    let isNew = false;
    const message = await this.messages.change(messageId, ({ [list]: ids }) => {
      isNew = !ids.includes(id) && ids.length < MOST_ACTIONS;
      return isNew ? { [list]: [...ids, id] } : {};
    });
    if (message && isNew) this.tell(message);
    return message !== undefined;
  }
}
