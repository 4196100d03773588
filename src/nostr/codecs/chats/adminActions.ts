/** What the admins of a relay group ask its relay to do. */
import { Event } from '../../Event.ts';
import type { Signer } from '../../Signer.ts';
import { GroupActionKind } from './GroupActionKind.ts';
import type { GroupModeration } from './GroupModeration.ts';

/** Which group an action is about, and the reason for it. */
interface Action {
  groupId: string;
  content?: string;
  /** Now, when it is left out or 0. */
  createdAt?: number;
}

interface Status {
  private: boolean;
  closed: boolean;
}

export const adminActions = {
  encodeAddUser(action: Action & { users: string[] }, signer: Signer): Promise<Event> {
    const tags = action.users.map((user) => ['p', user]);
    return encodeAction(GroupActionKind.addUser, action, tags, signer);
  },

  encodeRemoveUser(action: Action & { users: string[] }, signer: Signer): Promise<Event> {
    const tags = action.users.map((user) => ['p', user]);
    return encodeAction(GroupActionKind.removeUser, action, tags, signer);
  },

  /** Adds the users once more, with a role. */
  encodeAddPermission(action: Action & { users: string[] }, signer: Signer): Promise<Event> {
    const tags = action.users.map((user) => ['p', user, 'bishop']);
    return encodeAction(GroupActionKind.addUser, action, tags, signer);
  },

  encodeEditMetadata(
    action: Action & Status & { name: string; about: string; picture: string },
    signer: Signer,
  ): Promise<Event> {
    const tags = [
      ['name', action.name],
      ['about', action.about],
      ['picture', action.picture],
      ...statusTags(action),
    ];
    return encodeAction(GroupActionKind.editMetadata, action, tags, signer);
  },

  encodeDeleteEvent(action: Action & { eventId: string }, signer: Signer): Promise<Event> {
    return encodeAction(GroupActionKind.deleteEvent, action, [['e', action.eventId]], signer);
  },

  encodeEditGroupStatus(action: Action & Status, signer: Signer): Promise<Event> {
    return encodeAction(GroupActionKind.editGroupStatus, action, statusTags(action), signer);
  },

  encodeDeleteGroupStatus(action: Action, signer: Signer): Promise<Event> {
    return encodeAction(GroupActionKind.deleteGroup, action, [], signer);
  },

  /** The relay chooses the code. */
  encodeCreateInvite({ groupId }: { groupId: string }, signer: Signer): Promise<Event> {
    return encodeAction(GroupActionKind.createInvite, { groupId }, [['code', '']], signer);
  },

  encodeGroupModeration(moderation: GroupModeration, signer: Signer): Promise<Event> {
    switch (moderation.actionKind.label) {
      case 'put-user':
      case 'remove-permission': // adds the users once more, without a role
        return adminActions.encodeAddUser(moderation, signer);
      case 'remove-user':
        return adminActions.encodeRemoveUser(moderation, signer);
      case 'edit-metadata':
        return adminActions.encodeEditMetadata(moderation, signer);
      case 'add-permission':
        return adminActions.encodeAddPermission(moderation, signer);
      case 'delete-event':
        return adminActions.encodeDeleteEvent(moderation, signer);
      case 'edit-group-status':
        return adminActions.encodeEditGroupStatus(moderation, signer);
      case 'delete-group':
        return adminActions.encodeDeleteGroupStatus(moderation, signer);
      case 'create-invite':
        return adminActions.encodeCreateInvite(moderation, signer);
    }
  },
};

function encodeAction(
  { kind }: GroupActionKind,
  { groupId, content, createdAt }: Action,
  tags: string[][],
  signer: Signer,
): Promise<Event> {
  return Event.from({ kind, tags: [...tags, ['h', groupId]], content, createdAt }, signer);
}

function statusTags(status: Status): string[][] {
  return [[status.private ? 'private' : 'public'], [status.closed ? 'closed' : 'open']];
}
