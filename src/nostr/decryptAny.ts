import type { Signer } from './Signer.ts';

/** Decrypts NIP-04 and NIP-44. Only payloads of NIP-04 contain "?iv=". */
export function decryptAny(payload: string, peer: string, signer: Signer): Promise<string> {
  return payload.includes('?iv=')
    ? signer.decryptNip04(payload, peer)
    : signer.decryptNip44(payload, peer);
}
