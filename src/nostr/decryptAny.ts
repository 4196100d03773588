import type { Signer } from './Signer.ts';

/** For a payload that may be of either kind: only those of NIP-04 name their vector. */
export function decryptAny(payload: string, peer: string, signer: Signer): Promise<string> {
  return payload.includes('?iv=')
    ? signer.decryptNip04(payload, peer)
    : signer.decryptNip44(payload, peer);
}
