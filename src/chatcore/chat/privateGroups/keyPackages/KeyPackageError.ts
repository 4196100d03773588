import { asObject, asText, parseJson } from '../../../../nostr/checked.ts';

/** A key package has expired: its owner has to make a new one. */
export class KeyPackageError extends Error {
  override name = 'KeyPackageError';

  constructor(
    message: string,
    readonly memberPubkey: string,
  ) {
    super(message);
  }

  /** Reads the details, which the group engine writes into the message as JSON. Returns nothing for all other errors. */
  static parseError(error: unknown): KeyPackageError | undefined {
    const json = /\{.*\}/s.exec(String(error))?.[0];
    if (!json?.includes('"KEY_PACKAGE_INVALID_LIFETIME"')) return undefined;
    const { message, member_pubkey } = asObject(parseJson(json));
    return new KeyPackageError(asText(message), asText(member_pubkey));
  }

  isOwnKeyPackage(pubKey: string): boolean {
    return this.memberPubkey === pubKey;
  }
}
