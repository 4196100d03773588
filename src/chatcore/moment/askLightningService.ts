import { bech32 } from '@scure/base';
import { asObject, asText } from '../../nostr/checked.ts';
import { isValidPubKey } from '../../nostr/isValidPubKey.ts';
import { readText } from '../../platform/readBeginning.ts';
import type { CoreNeeds } from '../CoreNeeds.ts';
import { newRecord } from '../common/database/recordType.ts';
import { ZapsDBISAR } from './ZapsDBISAR.ts';

const LONGEST_WAIT = 10_000;

/**
 * Returns what the service behind a Lightning address says of itself, or nothing when there is none. Fails when it does not
 * answer at the moment. https://github.com/lnurl/luds/blob/luds/06.md
 */
export async function askLightningService(
  lnAddr: string,
  { httpFetch }: Pick<CoreNeeds, 'httpFetch'>,
): Promise<ZapsDBISAR | undefined> {
  const lnURL = urlOf(lnAddr);
  if (!lnURL) return undefined;
  const response = await httpFetch(lnURL, { signal: AbortSignal.timeout(LONGEST_WAIT) });
  const isBusy = response.status === 429 || response.status >= 500;
  if (isBusy) throw new Error('The Lightning service does not answer');
  const text = await readText(response);
  try {
    return { ...read(text), lnAddr, lnURL };
  } catch {
    return undefined;
  }
}

function read(text: string): ZapsDBISAR {
  const { allowsNostr, nostrPubkey, callback, minSendable, maxSendable } = asObject(
    JSON.parse(text),
  );
  const key = asText(nostrPubkey).toLowerCase();
  if (allowsNostr !== true || !isValidPubKey(key)) throw new Error('It tells nobody of payments');
  return newRecord(ZapsDBISAR, {
    allowsNostr,
    nostrPubkey: key,
    callback: asText(callback),
    minSendable: Number(minSendable) || 0,
    maxSendable: Number(maxSendable) || 0,
  });
}

/** An address looks like one for e-mail, or is a web address that was written as a code. */
function urlOf(lnAddr: string): string | undefined {
  const [name = '', domain = '', ...rest] = lnAddr.split('@');
  const url =
    name && domain && !rest.length
      ? `https://${domain}/.well-known/lnurlp/${encodeURIComponent(name.toLowerCase())}`
      : textIn(lnAddr);
  return URL.canParse(url) && new URL(url).protocol === 'https:' ? url : undefined;
}

function textIn(code: string): string {
  const { prefix, words } = bech32.decodeUnsafe(code.toLowerCase(), false) ?? {};
  const bytes = words && bech32.fromWordsUnsafe(words);
  return prefix === 'lnurl' && bytes ? new TextDecoder().decode(bytes) : '';
}
