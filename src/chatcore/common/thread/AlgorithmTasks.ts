/** What computes for long, and would hold up all else in its thread. Plain data goes in and out. */
export interface AlgorithmTasks {
  /** For storing a private key. It takes a moment, which is what makes guessing hard. */
  encryptPrivateKey(privateKey: string, password: string): Promise<string>;
  /** With a wrong password the answer is a wrong key. */
  decryptPrivateKey(encrypted: string, password: string): Promise<string>;
  /** The first text in a picture, if there is one. */
  readQrCode(picture: Blob | ImageBitmap): Promise<string | undefined>;
}
