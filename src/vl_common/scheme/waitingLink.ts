/** The link that has opened the app is kept under this name until somebody is signed in. */
export const WAITING_LINK = 'waiting link';

/** Whether somebody new has come with an invitation. It may still turn out not to work. */
export function hasWaitingInvitation(): boolean {
  return /\/invite\b/.test(sessionStorage.getItem(WAITING_LINK) ?? '');
}
