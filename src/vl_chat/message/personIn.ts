import { decodeProfile } from '../../chatcore/account/decodeProfile.ts';

/** Returns the person whose key a text is, if it is nothing else. With "nostr:" in front it is a mention. */
export function personIn(text: string): string | undefined {
  const [, identifier] = /^(n(?:pub|profile)1[\da-z]+)\s*$/.exec(text) ?? [];
  return identifier && decodeProfile(identifier)?.pubkey;
}
