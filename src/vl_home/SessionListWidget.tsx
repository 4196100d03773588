/** The chats of the circle that the user is in. */
export function SessionListWidget() {
  return null;
}
