/** The codes are those of `WebSocket.readyState`. */
export const ConnectStatus = {
  /** Being opened, or about to be opened again. */
  connecting: 0,
  open: 1,
  /** The last attempt has failed. */
  closed: 3,
} as const;

export type ConnectStatus = (typeof ConnectStatus)[keyof typeof ConnectStatus];
