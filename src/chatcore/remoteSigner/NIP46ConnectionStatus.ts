/** How things stand with a remote signer. */
export const NIP46ConnectionStatus = {
  connecting: 'connecting',
  connected: 'connected',
  disconnected: 'disconnected',
  /** Somebody has to approve a request there. */
  waitingForSigning: 'waitingForSigning',
  /** The relay takes no request, because this device's clock is wrong. */
  wrongClock: 'wrongClock',
} as const;
export type NIP46ConnectionStatus =
  (typeof NIP46ConnectionStatus)[keyof typeof NIP46ConnectionStatus];
