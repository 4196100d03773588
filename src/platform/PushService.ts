/** What a phone runs beside the app, also while that is closed: it listens to the push relay and tells people who writes. */
export interface PushService {
  /**
   * `answerChallenge` proves to the relay who the user is: it takes what the relay wants signed, and gives the frame that
   * answers. The service never gets the key.
   */
  start(
    serverRelay: string,
    pubkey: string,
    answerChallenge: (challenge: string) => Promise<string>,
  ): Promise<void>;
  stop(): Promise<void>;
}
