import { Nip19 } from '../../nostr/codecs/identifiers/Nip19.ts';
import { newRecord, type RecordWith, recordType } from '../common/database/recordType.ts';

/** What a user publishes about themselves, and what the signed-in user keeps about them. Times are in seconds. */
export const UserDBISAR = recordType('UserDBISAR', 'pubKey', {
  pubKey: 'text',
  name: 'text',
  /** How the signed-in user calls them. */
  nickName: 'text',
  /** An address like an e-mail's, which their own server confirms. */
  dns: 'text',
  lnurl: 'text',
  /** The ids of their awards, in JSON. */
  badges: 'text',
  gender: 'text',
  area: 'text',
  about: 'text',
  picture: 'text',
  banner: 'text',
  /** What else stands in their profile, in JSON. */
  otherField: 'text',
  /** Of the published profile; 0 while there is none. */
  lastUpdatedTime: 'integer',
  /** What the event of the signed-in user's profile says, in JSON. Their other apps have more in it than we know. */
  publishedProfile: 'text?',
  /** What the signed-in user has changed in their profile, and no relay has taken yet. */
  unpublishedFields: 'texts',
  /** Whether their chats make no sound. */
  mute: 'truth',

  /** People and petnames, encrypted for the signed-in user. */
  friendsList: 'text',
  lastFriendsListUpdatedTime: 'integer',
  channelsList: 'texts',
  lastChannelsListUpdatedTime: 'integer',
  groupsList: 'texts',
  lastGroupsListUpdatedTime: 'integer',
  /** Each is a relay, an apostrophe and the id of a group there. */
  relayGroupsList: 'texts',
  lastRelayGroupsListUpdatedTime: 'integer',
  blockedList: 'texts',
  blockedHashTags: 'texts',
  blockedWords: 'texts',
  /** The ids of their first events. */
  blockedThreads: 'texts',
  lastBlockListUpdatedTime: 'integer',
  /** No relay has the newest list of the signed-in user yet. */
  isBlockListUnpublished: 'truth',
  /** Who has written from other apps and never had an answer. */
  strangers: 'texts',
  followingList: 'texts',
  lastFollowingListUpdatedTime: 'integer',
  /** Where private messages reach them. */
  dmRelayList: 'texts',
  lastDMRelayListUpdatedTime: 'integer',
  inboxRelayList: 'texts',
  outboxRelayList: 'texts',
  lastRelayListUpdatedTime: 'integer',

  /** The wallet that pays for the signed-in user. */
  nwcURI: 'text?',
  /** The hosts of file servers from which the user has opened something of theirs. */
  openedServers: 'texts',
  /** The key package chosen for inviting them. */
  lastSelectedKeyPackageId: 'text?',
  /** Nearby: the keys of their phone when one of the two last wrote. */
  meshKeys: 'text?',
  /** Whether those have changed since, and the user will read it when they open the chat. */
  hasNewMeshKeys: 'truth?',
});
export type UserDBISAR = RecordWith<typeof UserDBISAR.fields>;

/** Somebody of whom nothing is known yet. */
export function newUser(pubKey: string): UserDBISAR {
  return newRecord(UserDBISAR, { pubKey, name: shortEncodedPubkey(pubKey), otherField: '{}' });
}

/** For people without a name: `npub1x:6f3k2a`. */
export function shortEncodedPubkey(pubKey: string): string {
  const npub = Nip19.encodePubkey(pubKey);
  return npub.length < 7 ? npub : `${npub.slice(0, 6)}:${npub.slice(-6)}`;
}
