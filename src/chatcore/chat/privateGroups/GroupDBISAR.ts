import { bytesToHex } from '@noble/hashes/utils.js';
import type { GroupAnswer } from '../../../mls/MlsEngine.ts';
import { newRecord, type RecordWith, recordType } from '../../common/database/recordType.ts';
import { plainName } from '../../common/plainName.ts';
import { shortId } from '../../common/shortId.ts';

const ONE_HOUR = 3600;

/** An encrypted group. A chat between two people is one, too. Times are in seconds. */
export const GroupDBISAR = recordType('GroupDBISAR', 'privateGroupId', {
  /** The group's name everywhere in the app: `mlsGroupId` in hexadecimal, or else `groupId`. */
  privateGroupId: 'text',
  /** The name under which relays know the group. */
  groupId: 'text',
  /** Who made it. Empty when nobody knows. */
  owner: 'text',
  updateTime: 'integer',
  mute: 'truth',
  name: 'text',
  /** Nobody has given it a name: it is called by the others in it. */
  isNameless: 'truth',
  members: 'texts',
  pinned: 'texts',
  about: 'text',
  picture: 'text',
  relay: 'text',
  /** Older groups have no keys of their own: their messages go to each member in a gift wrap. */
  isMLSGroup: 'truth',
  /** Of an older group, which the user does not want to hear any more. */
  hasLeft: 'truth',
  /** The group stands for a chat between two people, or of the user alone. */
  isDirectMessage: 'truth',
  mlsGroupId: 'bytes?',
  epoch: 'integer',
  /** Who may change the group. */
  adminPubkeys: 'texts',
  /** The invitation, in JSON, and the gift wrap that it came in. */
  welcomeEventString: 'text?',
  welcomeWrapperEventId: 'text?',
  /** When the group got into the state that the invitation is for. Whoever invites has the same time. */
  welcomeTime: 'integer',
  /** Into the same group, from others than whoever invited first: a `PrivateEvent` each, in JSON. */
  otherInvitations: 'texts',
  /** Of two people: nothing has come from the other one yet, who may never have got the invitation. */
  isUnanswered: 'truth',
  /** The others are still to get the user's key package. It also tells one of two that the user is there. */
  owesKeyPackage: 'truth',
  /** The user has come in anew, and what the group has sent since then is still to be read. Zero when all of it is. */
  askAgainSince: 'integer',
});
export type GroupDBISAR = RecordWith<typeof GroupDBISAR.fields>;

/** A group of which nothing else is known than `values`. */
export function newGroup(
  values: Partial<GroupDBISAR> & Pick<GroupDBISAR, 'privateGroupId'>,
): GroupDBISAR {
  return newRecord(GroupDBISAR, { groupId: values.privateGroupId, ...values });
}

/** The other one of two people. Alone, people talk to themselves. */
export function otherPubkey({ members }: GroupDBISAR, me: string): string {
  return members.find((member) => member !== me) ?? members[0] ?? '';
}

/** The members who may change it, the first one first. Its list still names those who have gone. */
export function adminsOf({ adminPubkeys, isMLSGroup, members, owner }: GroupDBISAR): string[] {
  return (isMLSGroup ? adminPubkeys : [owner]).filter((admin) => members.includes(admin));
}

/** Everybody in it, the admins first. */
export function adminsFirst(group: GroupDBISAR): string[] {
  return [...new Set([...adminsOf(group), ...group.members])];
}

/** Of two chats with somebody, the same one is the later on both phones. */
export function isLater(one: GroupDBISAR, other: GroupDBISAR): boolean {
  const difference = beginningOf(one) - beginningOf(other);
  return difference ? difference > 0 : one.privateGroupId > other.privateGroupId;
}

/**
 * The inviter's clock may be far ahead, and their next phone's is not. Earlier versions kept no `welcomeTime` for whoever
 * invites.
 */
function beginningOf({ welcomeTime, updateTime }: GroupDBISAR): number {
  return Math.min(welcomeTime || updateTime, updateTime + ONE_HOUR);
}

/** What the group engine tells about a group. */
export function fromGroupAnswer({ mls_group_id, epoch, members, nostr_group_data }: GroupAnswer) {
  const mlsGroupId = Uint8Array.from(mls_group_id.value.vec);
  const { nostr_group_id, name, description, admin_pubkeys } = nostr_group_data;
  const privateGroupId = bytesToHex(mlsGroupId);
  return {
    privateGroupId,
    groupId: bytesToHex(Uint8Array.from(nostr_group_id)),
    isMLSGroup: true,
    mlsGroupId,
    epoch,
    members,
    name: plainName(name) || shortId(privateGroupId),
    about: description,
    adminPubkeys: admin_pubkeys,
  } satisfies Partial<GroupDBISAR>;
}
