import { asObject, asText, parseJson } from '../../nostr/checked.ts';
import { isValidPubKey } from '../../nostr/isValidPubKey.ts';
import { readText } from '../../platform/readBeginning.ts';
import type { CoreNeeds } from '../CoreNeeds.ts';

const LONGEST_WAIT = 10_000;

/** Returns the key of the person behind an address like an e-mail's, or nothing when its domain does not tell. */
export async function getDNSPubkey(
  name: string,
  domain: string,
  { httpFetch }: Pick<CoreNeeds, 'httpFetch'>,
): Promise<string | undefined> {
  try {
    // Keyboards begin with a capital letter, and these names have none.
    const localName = name.toLowerCase();
    const url = new URL('/.well-known/nostr.json', `https://${domain}`);
    url.searchParams.set('name', localName);
    const signal = AbortSignal.timeout(LONGEST_WAIT);
    // With a redirect, another domain would answer for this one.
    const response = await httpFetch(url.href, { signal, redirect: 'error' });
    if (response.status !== 200) return undefined;
    const { names } = asObject(parseJson(await readText(response)));
    const pubKey = asText(asObject(names)[localName]);
    return isValidPubKey(pubKey) ? pubKey.toLowerCase() : undefined;
  } catch {
    return undefined;
  }
}
