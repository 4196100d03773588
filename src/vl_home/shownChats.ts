import type { ChatCoreManager } from '../chatcore/ChatCoreManager.ts';
import { noticeContent } from '../chatcore/chat/messages/noticeContent.ts';
import { adminsFirst } from '../chatcore/chat/privateGroups/GroupDBISAR.ts';
import { Nip27 } from '../nostr/codecs/identifiers/Nip27.ts';
import type { ChatSessionModelISAR } from '../vl_common/hub/ChatSessionModelISAR.ts';
import { kindOf } from '../vl_common/hub/chatKinds.ts';
import type { ShownChats } from '../vl_common/hub/LastChats.ts';
import { MOST_FACES } from '../vl_common/widgets/SmartGroupAvatar.tsx';

/** Returns what is kept of these rows, with the names and pictures that they show. */
export function shownChats(
  rows: readonly ChatSessionModelISAR[],
  core: ChatCoreManager,
): ShownChats {
  const { account, circle } = core;
  const entities = rows.flatMap((row) => {
    const kind = kindOf(row);
    return [kind.entityOf(row, core).value, kind.muterOf(row, core).value];
  });
  const groups = entities
    .filter((entity) => 'privateGroupId' in entity)
    .map((group) => ({ ...group, members: adminsFirst(group).slice(0, MOST_FACES) }));
  const people = [
    account.currentPubKey,
    ...rows.flatMap(peopleIn),
    ...groups.flatMap(({ members }) => members),
  ];
  const users = [
    ...entities.filter((entity) => 'pubKey' in entity),
    ...people.map((pubKey) => account.getUserNotifier(pubKey).value),
  ];
  return {
    owner: account.currentPubKey,
    circleId: circle.id,
    hasRelay: circle.hasRelay,
    rows,
    users: Object.fromEntries(
      users.map(({ pubKey, name, nickName, picture, mute }) => [
        pubKey,
        { name, nickName, picture, mute },
      ]),
    ),
    groups: Object.fromEntries(
      groups.map(({ privateGroupId, name, mute, members }) => [
        privateGroupId,
        { name, mute, members },
      ]),
    ),
    channels: Object.fromEntries(
      entities
        .filter((entity) => 'channelId' in entity)
        .map(({ channelId, name, picture, mute }) => [channelId, { name, picture, mute }]),
    ),
    relayGroups: Object.fromEntries(
      entities
        .filter((entity) => 'relayPubkey' in entity)
        .map(({ groupId, name, picture, mute }) => [groupId, { name, picture, mute }]),
    ),
  };
}

function peopleIn({ content = '', contentSender, draft = '' }: ChatSessionModelISAR): string[] {
  const mentions = [content, draft].flatMap(Nip27.decodeProfileMention);
  return [
    ...(contentSender ? [contentSender] : []),
    ...(noticeContent.read(content)?.people ?? []),
    ...mentions.map(({ pubkey }) => pubkey),
  ];
}
