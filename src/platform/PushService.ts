/**
 * Runs on a phone beside the app, also while the app is closed. It listens to the push relay and tells people who
 * writes.
 */
export interface PushService {
  /**
   * `answerChallenge` proves to the relay who the user is: it takes what the relay wants signed, and returns the frame
   * with the answer. The service never gets the key.
   */
  start(
    serverRelay: string,
    pubkey: string,
    answerChallenge: (challenge: string) => Promise<string>,
  ): Promise<void>;
  stop(): Promise<void>;
}
