import { Unreadable } from '../../Unreadable.ts';

const actions = {
  addUser: { kind: 9000, label: 'put-user' },
  removeUser: { kind: 9001, label: 'remove-user' },
  editMetadata: { kind: 9002, label: 'edit-metadata' },
  addPermission: { kind: 9003, label: 'add-permission' },
  removePermission: { kind: 9004, label: 'remove-permission' },
  deleteEvent: { kind: 9005, label: 'delete-event' },
  editGroupStatus: { kind: 9006, label: 'edit-group-status' },
  deleteGroup: { kind: 9008, label: 'delete-group' },
  createInvite: { kind: 9009, label: 'create-invite' },
} as const;

/** What admins of a relay group do: the kind of the event, and the name in lists of permissions. */
export type GroupActionKind = (typeof actions)[keyof typeof actions];

export const GroupActionKind = {
  ...actions,

  /** What a full admin may do. */
  all: [
    actions.addUser,
    actions.removeUser,
    actions.editMetadata,
    actions.addPermission,
    actions.removePermission,
    actions.editGroupStatus,
    actions.deleteEvent,
    actions.deleteGroup,
  ] as readonly GroupActionKind[],

  fromKind(kind: number): GroupActionKind {
    return find((action) => action.kind === kind, kind);
  },

  fromString(text: string): GroupActionKind {
    const label = text === 'delete-group-status' ? actions.deleteGroup.label : text;
    return find((action) => action.label === label, text);
  },
};

function find(isMeant: (action: GroupActionKind) => boolean, name: string | number) {
  const action = Object.values(actions).find(isMeant);
  if (!action) throw new Unreadable(`Invalid permission name: ${name}`);
  return action;
}
