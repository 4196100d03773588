/** What the user is in a group. Without its last admin, a group ends for all members. */
export const GroupRole = {
  /** Removed from it, or invited and not there yet. */
  outsider: 'outsider',
  member: 'member',
  admin: 'admin',
  lastAdmin: 'lastAdmin',
} as const;
export type GroupRole = (typeof GroupRole)[keyof typeof GroupRole];

/** Whether somebody may change a group's name and members, and delete what others have written. */
export function mayChangeGroup(role: GroupRole): boolean {
  return role === GroupRole.admin || role === GroupRole.lastAdmin;
}
