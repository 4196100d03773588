import { GroupActionKind } from '../../../nostr/codecs/chats/GroupActionKind.ts';
import type { GroupModeration } from '../../../nostr/codecs/chats/GroupModeration.ts';
import { Nip29 } from '../../../nostr/codecs/chats/Nip29.ts';
import type { Event } from '../../../nostr/Event.ts';
import { trace } from '../../../nostr/trace.ts';
import type { BlockList } from '../../account/BlockList.ts';
import type { OpenCircle } from '../../circle/OpenCircle.ts';
import { believableTime } from '../../common/believableTime.ts';
import { remove } from '../../common/database/recordType.ts';
import type { Moment } from '../../moment/Moment.ts';
import { NoteDBISAR } from '../../moment/NoteDBISAR.ts';
import { fromPublicMessage } from '../messages/fromPublicMessage.ts';
import { ChatType, type MessageDBISAR, newMessage } from '../messages/MessageDBISAR.ts';
import type { Messages } from '../messages/Messages.ts';
import { MessageType } from '../messages/MessageType.ts';
import { type Notice, type NoticeKind, noticeContent } from '../messages/noticeContent.ts';
import { hasPermission, isAdmin } from './groupAdmins.ts';
import { JoinRequestDBISAR } from './JoinRequestDBISAR.ts';
import { ModerationDBISAR, toModerationDB } from './ModerationDBISAR.ts';
import type { RelayGroupDBISAR } from './RelayGroupDBISAR.ts';

type Handler = (event: Event, group: RelayGroupDBISAR) => void | Promise<void>;

/** What happens in a group: people write there, and its admins look after it. */
export class RelayGroupInbox {
  private readonly handlers: Partial<Record<number, Handler>> = {
    7: (event) => this.messages.actions.handleReactionEvent(event),
    9: (event, group) => this.handleGroupMessage(event, group),
    10: (event, group) => this.handleGroupMessage(event, group),
    // These count as private, so that no other relay hears what people answer to in the group.
    11: (event) => this.moment.handleNoteEvent(event, true),
    12: (event) => this.moment.handleNoteEvent(event, true),
    9021: (event, group) => this.handleJoinRequest(event, group),
    9022: (event, group) => this.addNotice(event, group, { kind: 'left', people: [event.pubkey] }),
    9735: (event) => this.moment.handleZapRecordEvent(event),
  };
  /** The kinds of all events that concern a group. */
  readonly kinds = [
    ...Object.keys(this.handlers).map(Number),
    ...GroupActionKind.all.map(({ kind }) => kind),
  ];

  constructor(
    private readonly circle: OpenCircle,
    private readonly messages: Messages,
    private readonly moment: Moment,
    private readonly blockList: BlockList,
    private readonly tell: (message: MessageDBISAR) => void,
  ) {}

  /** `group` knows its newest admins. */
  async receive(event: Event, group: RelayGroupDBISAR): Promise<void> {
    if (this.blockList.inBlockList(event.pubkey))
      return trace('dropped', event, 'its sender is blocked');
    const handle = this.handlers[event.kind];
    await (handle ? handle(event, group) : this.handleModeration(event, group));
  }

  /** Adds a line that only this user sees. */
  async addNotice(
    { createdAt, id, kind }: Event,
    { groupId }: Pick<RelayGroupDBISAR, 'groupId'>,
    notice: Notice,
  ): Promise<void> {
    const message = newMessage({
      messageId: id,
      sender: this.circle.signer.publicKey,
      groupId,
      kind,
      createTime: believableTime(createdAt),
      chatType: ChatType.relayGroup,
      type: MessageType.system,
      decryptContent: noticeContent.write(notice),
    });
    if (await this.messages.addMessage(message)) this.tell(message);
  }

  private async handleGroupMessage(event: Event, { groupId }: RelayGroupDBISAR): Promise<void> {
    const { content, replyId = '' } = Nip29.decodeGroupMessage(event);
    const place = { groupId, replyId, chatType: ChatType.relayGroup };
    const message = fromPublicMessage(event, content, place);
    if (await this.messages.addMessage(message)) this.tell(message);
  }

  /** Does what an admin has decided. The author has to be checked, since some relays keep what anybody sends. */
  private async handleModeration(event: Event, group: RelayGroupDBISAR): Promise<void> {
    if (!isAdmin(group, event.pubkey))
      return trace('dropped', event, 'its sender is no admin of the group');
    const moderation = Nip29.decodeModeration(event);
    this.circle.database.saveToDB(ModerationDBISAR, toModerationDB(moderation));
    const { actionKind, eventId } = moderation;
    if (actionKind === GroupActionKind.deleteEvent) await this.delete(eventId, group);
    if (actionKind === GroupActionKind.deleteGroup)
      await this.addNotice(event, group, { kind: 'deletedByAdmin' });
    if (actionKind === GroupActionKind.editGroupStatus)
      await this.addNotice(event, group, { kind: statusIn(moderation) });
  }

  /** Deletes a message of this group. What was written elsewhere stays, whatever an admin says. */
  private async delete(eventId: string, { groupId }: RelayGroupDBISAR): Promise<void> {
    const { database } = this.circle;
    const message = await this.messages.loadMessageDBFromDB(eventId);
    if (message?.groupId === groupId && message.chatType === ChatType.relayGroup)
      await this.messages.deleteMessagesFromDB([eventId]);
    await database.write(
      remove(NoteDBISAR, 'WHERE noteId = ? AND groupId = ?', [eventId, groupId]),
    );
  }

  /** Stores that somebody wants to join, if the user can let people in. */
  private handleJoinRequest(event: Event, group: RelayGroupDBISAR): void {
    const { publicKey } = this.circle.signer;
    if (!group.private || !hasPermission(group, publicKey, GroupActionKind.addUser)) return;
    const { pubkey: author, ...request } = Nip29.decodeJoinRequest(event);
    this.circle.database.saveToDB(JoinRequestDBISAR, { ...request, author });
  }
}

function statusIn({ closed, private: isPrivate }: GroupModeration): NoticeKind {
  if (closed) return isPrivate ? 'closedPrivateGroup' : 'closedPublicGroup';
  return isPrivate ? 'openPrivateGroup' : 'openPublicGroup';
}
