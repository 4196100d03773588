/** The relay's side of NIP-29: what a group event does to a group. */
import type { Event } from 'nostr-tools/pure';

export interface RelayGroup {
  metadata: string[][];
  /** Public key to its 'p' tag, which names the roles. */
  admins: Map<string, string[]>;
  members: Set<string>;
}

const PUT_USER = 9000;
const REMOVE_USER = 9001;
const EDIT_METADATA = 9002;
const DELETE_EVENT = 9005;
const EDIT_STATUS = 9006;
const CREATE_GROUP = 9007;
const DELETE_GROUP = 9008;
const JOIN_REQUEST = 9021;
const LEAVE_REQUEST = 9022;

const opposites: Record<string, string> = {
  public: 'private',
  private: 'public',
  open: 'closed',
  closed: 'open',
};

export function isGroupChange({ kind }: Event): boolean {
  return kind >= PUT_USER && kind <= LEAVE_REQUEST;
}

/** Returns whether the event tells a group's name, admins or members, which only the relay itself may sign. */
export function describesGroup({ kind }: Event): boolean {
  return kind >= 39_000 && kind <= 39_003;
}

/** Returns the changed group, or the reason for a refusal. */
export function changeGroup(
  group: RelayGroup | undefined,
  id: string,
  event: Event,
): RelayGroup | string {
  if (event.kind === CREATE_GROUP) {
    // A group that is named by a key belongs to the owner of that key.
    const isSomebodys = /^[0-9a-f]{64}$/i.test(id) && id !== event.pubkey;
    if (isSomebodys) return 'restricted: this group is for the owner of the key';
    return group ? 'duplicate: group exists' : newGroup(id, event.pubkey);
  }
  if (!group) return 'invalid: no such group';
  if (event.kind === JOIN_REQUEST) return joined(group, event.pubkey);
  if (event.kind === LEAVE_REQUEST) return without(group, [event.pubkey]);
  if (!group.admins.has(event.pubkey)) return 'restricted: not an admin of this group';

  const users = event.tags.filter(([name]) => name === 'p');
  switch (event.kind) {
    case PUT_USER:
      return withUsers(group, users);
    case REMOVE_USER:
      return without(group, valuesOf(users));
    case EDIT_METADATA:
    case EDIT_STATUS:
      return { ...group, metadata: editMetadata(group.metadata, event.tags) };
    // EventStore carries out DELETE_EVENT. This relay keeps deleted groups.
    case DELETE_EVENT:
    case DELETE_GROUP:
      return group;
  }
  return `error: this relay does not know kind ${event.kind}`;
}

function valuesOf(tags: string[][]): string[] {
  return tags.map(([, value = '']) => value);
}

function newGroup(id: string, creator: string): RelayGroup {
  return {
    metadata: [['name', id], ['public'], ['open']],
    // For clients this role means that its holder may do everything.
    admins: new Map([[creator, ['p', creator, 'king']]]),
    members: new Set([creator]),
  };
}

function joined(group: RelayGroup, user: string): RelayGroup {
  const isClosed = group.metadata.some(([name]) => name === 'closed');
  return isClosed ? group : { ...group, members: new Set([...group.members, user]) };
}

/** Adds users. Those who are members already have only the new roles afterwards. */
function withUsers(group: RelayGroup, users: string[][]): RelayGroup {
  const withRoles = users.filter(([, , role]) => role);
  return {
    ...group,
    members: new Set([...group.members, ...valuesOf(users)]),
    admins: new Map([
      ...without(group, valuesOf(users)).admins,
      ...withRoles.map((tag): [string, string[]] => [tag[1] ?? '', tag]),
    ]),
  };
}

function without(group: RelayGroup, users: string[]): RelayGroup {
  return {
    ...group,
    members: new Set([...group.members].filter((member) => !users.includes(member))),
    admins: new Map([...group.admins].filter(([admin]) => !users.includes(admin))),
  };
}

function editMetadata(metadata: string[][], tags: string[][]): string[][] {
  const given = tags.filter(([name]) => name !== 'h' && name !== 'previous');
  const replaced = given.flatMap(([name = '']) => [name, opposites[name]]);
  return [...metadata.filter(([name]) => !replaced.includes(name)), ...given];
}
