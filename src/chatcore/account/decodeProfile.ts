import { Nip19 } from '../../nostr/codecs/identifiers/Nip19.ts';
import { Nip21 } from '../../nostr/codecs/identifiers/Nip21.ts';

/** Returns whom a link or a code is about, and where to look for them. Returns nothing for any other text. */
export function decodeProfile(text: string): { pubkey: string; relays: string[] } | undefined {
  const identifier = Nip21.decode(text) ?? text;
  const pubkey = Nip19.decodePubkey(identifier);
  if (pubkey) return { pubkey, relays: [] };
  const { prefix, special, relays } = Nip19.decodeShareableEntity(identifier);
  return prefix === 'nprofile' && special ? { pubkey: special, relays } : undefined;
}
