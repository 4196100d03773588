import { GIFT_WRAP } from '../nostr/codecs/chats/Nip59.ts';
import { UserDBISAR } from './account/UserDBISAR.ts';
import { ChannelDBISAR } from './chat/channels/ChannelDBISAR.ts';
import { SecretSessionDBISAR } from './chat/contacts/SecretSessionDBISAR.ts';
import { ChatType, MessageDBISAR, MessageStatus } from './chat/messages/MessageDBISAR.ts';
import { MessageType } from './chat/messages/MessageType.ts';
import { readOlderNotice } from './chat/messages/olderNotices.ts';
import { GroupDBISAR } from './chat/privateGroups/GroupDBISAR.ts';
import { JoinRequestDBISAR } from './chat/relayGroups/JoinRequestDBISAR.ts';
import { ModerationDBISAR } from './chat/relayGroups/ModerationDBISAR.ts';
import { RelayGroupDBISAR } from './chat/relayGroups/RelayGroupDBISAR.ts';
import { ConfigDBISAR } from './common/config/ConfigDBISAR.ts';
import type { OlderTable } from './common/database/selectOlder.ts';
import { MarkDBISAR } from './common/network/MarkDBISAR.ts';
import { BadgeAwardDBISAR } from './moment/BadgeAwardDBISAR.ts';
import { BadgeDBISAR } from './moment/BadgeDBISAR.ts';
import { NoteDBISAR } from './moment/NoteDBISAR.ts';
import { NotificationDBISAR } from './moment/NotificationDBISAR.ts';
import { ZapRecordsDBISAR } from './moment/ZapRecordsDBISAR.ts';

const { channel, meshChannel, privateGroup, relayGroup, secretChat } = ChatType;

/** What earlier versions kept in a circle's database. Each may need what stands before it. */
export const olderTables: OlderTable[] = [
  {
    name: 'userDB',
    record: UserDBISAR,
    condition: 'length(pubKey) = 64',
    changed: {
      lnurl: "iif(lnurl = 'null', '', lnurl)",
      // Blocked words were not kept: the published list has to be read once more.
      lastBlockListUpdatedTime: '0',
    },
  },
  {
    name: 'GroupDB',
    record: GroupDBISAR,
    changed: { privateGroupId: 'groupId', isNameless: "name = ''" },
  },
  { name: 'ChannelDB', record: ChannelDBISAR },
  {
    name: 'RelayGroupDB',
    record: RelayGroupDBISAR,
    columns: { admins: 'text' },
    changed: { adminsString: 'admins' },
  },
  { name: 'SecretSessionDB', record: SecretSessionDBISAR },
  {
    // How far a relay's secret chats were read.
    name: 'RelayDB',
    record: MarkDBISAR,
    columns: { url: 'text', friendRequestUntil: 'integer' },
    changed: { source: `url || ' ${GIFT_WRAP} ' || sharePubkey`, until: 'friendRequestUntil' },
    join: `JOIN ${SecretSessionDBISAR.name}`,
    condition: "friendRequestUntil > 0 AND url <> '' AND sharePubkey <> ''",
  },
  {
    name: 'MessageDB',
    record: MessageDBISAR,
    columns: { sessionId: 'text' },
    changed: {
      groupId: "iif(groupId <> '', groupId, sessionId)",
      receiver: "iif(groupId <> '' OR sessionId <> '', '', receiver)",
      type: `iif(type <> '', type, '${MessageType.text}')`,
      decryptContent: `iif(type = '${MessageType.system}', ${readOlderNotice('decryptContent')}, decryptContent)`,
      // Nobody sends them any more. Notices were never sent.
      status: `iif(type <> '${MessageType.system}' AND status IN (${MessageStatus.sending}, ${MessageStatus.failed}),
        ${MessageStatus.failed}, ${MessageStatus.sent})`,
      // The oldest messages don't say it.
      chatType: `CASE
        WHEN groupId = '' AND sessionId = '' THEN ${ChatType.private}
        WHEN chatType BETWEEN ${privateGroup} AND ${meshChannel} THEN chatType
        WHEN groupId = '' THEN ${secretChat}
        WHEN groupId IN (SELECT channelId FROM ${ChannelDBISAR.name}) THEN ${channel}
        WHEN groupId IN (SELECT groupId FROM ${RelayGroupDBISAR.name}) THEN ${relayGroup}
        ELSE ${privateGroup} END`,
    },
    // Messages that belong to no chat only noted that an event had come.
    condition: `messageId <> ''
      AND (groupId <> '' OR sessionId <> '' OR (sender <> '' AND receiver <> ''))`,
  },
  { name: 'NoteDB', record: NoteDBISAR },
  { name: 'NotificationDB', record: NotificationDBISAR },
  { name: 'ZapRecordsDB', record: ZapRecordsDBISAR },
  {
    name: 'BadgeDB',
    record: BadgeDBISAR,
    columns: { id: 'text' },
    changed: { badgeID: 'id' },
  },
  { name: 'BadgeAwardDB', record: BadgeAwardDBISAR },
  { name: 'JoinRequestDB', record: JoinRequestDBISAR },
  { name: 'ModerationDB', record: ModerationDBISAR },
  { name: 'ConfigDB', record: ConfigDBISAR },
];
