import { bytesToHex } from '@noble/hashes/utils.js';
import type { GroupAnswer } from '../../../mls/MlsEngine.ts';
import { newRecord, type RecordWith, recordType } from '../../common/database/recordType.ts';
import { plainName } from '../../common/plainName.ts';
import { shortId } from '../../common/shortId.ts';

/** An encrypted group. A chat between two people is one, too. Times are in seconds. */
export const GroupDBISAR = recordType('GroupDBISAR', 'privateGroupId', {
  /** The group's name everywhere in the app: `mlsGroupId` in hexadecimal, or else `groupId`. */
  privateGroupId: 'text',
  /** The name under which relays know the group. */
  groupId: 'text',
  /** Who made it. Empty when that is not known. */
  owner: 'text',
  updateTime: 'integer',
  mute: 'truth',
  name: 'text',
  /** It has no name of its own, and is called by the others in it. */
  isNameless: 'truth',
  members: 'texts',
  pinned: 'texts',
  about: 'text',
  picture: 'text',
  relay: 'text',
  /** Older groups have no keys of their own: their messages go to each member in a gift wrap. */
  isMLSGroup: 'truth',
  /** The user has left this older group. */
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
  /** When the group got into the state that the invitation is for. The inviter's record has the same time. */
  welcomeTime: 'integer',
  /** Invitations of others into the same group, beside the first one: a `PrivateEvent` each, in JSON. */
  otherInvitations: 'texts',
  /** In a chat of two: nothing has come from the other one yet. They may never have got the invitation. */
  isUnanswered: 'truth',
  /** In a chat of two: the relay has refused the invitation of the other one. It goes out again with the next message. */
  isNotInvited: 'truth',
  /** In a chat of two: when the other one was last heard of there. In milliseconds, by this device's clock. */
  heardTime: 'integer',
  /** In a chat of two: when the user has last asked whether the other one has a new phone. In milliseconds. */
  askedTime: 'integer',
  /** In a chat of two: the key package that the other one has sent there. Each of their phones has one of its own. */
  otherPhone: 'text',
  /** The user's key package still has to be sent to the group. In a chat of two it also shows that the user has joined. */
  owesKeyPackage: 'truth',
  /** The user's key package was sent to the group. In earlier versions, only whoever started a group sent theirs. */
  hasSentKeyPackage: 'truth',
  /** The user has read that their last change of the group goes later. */
  hasLateChange: 'truth',
  /** The user wants to leave, and the relay doesn't know it yet. */
  isLeaving: 'truth',
  /** What the user has deleted for all members, and the relay doesn't know yet: an event each, in JSON. */
  deletions: 'texts',
  /** The user has just come in, and still has to read what the group has sent since this time. 0 when all is read. */
  askAgainSince: 'integer',
  /** When this device got an event that it can't read, if it has read nothing new there since. 0 otherwise. */
  unreadableSince: 'integer',
  /**
   * The device seems to have missed a change of the group for good, and can read nothing new until the user is invited again.
   * Or somebody has sent rubbish to the group, which looks the same.
   */
  isLeftBehind: 'truth',
});
export type GroupDBISAR = RecordWith<typeof GroupDBISAR.fields>;

/** A group of which nothing else is known than `values`. */
export function newGroup(
  values: Partial<GroupDBISAR> & Pick<GroupDBISAR, 'privateGroupId'>,
): GroupDBISAR {
  return newRecord(GroupDBISAR, { groupId: values.privateGroupId, ...values });
}

/** Returns the other one of two people, or the user in a chat with themselves. */
export function otherPubkey({ members }: GroupDBISAR, me: string): string {
  return members.find((member) => member !== me) ?? members[0] ?? '';
}

/** Returns the members who may change the group, the first admin first. `adminPubkeys` still names admins who have gone. */
export function adminsOf({ adminPubkeys, isMLSGroup, members, owner }: GroupDBISAR): string[] {
  return (isMLSGroup ? adminPubkeys : [owner]).filter((admin) => members.includes(admin));
}

/** Returns all members, the admins first. */
export function adminsFirst(group: GroupDBISAR): string[] {
  return [...new Set([...adminsOf(group), ...group.members])];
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
