/** What people pay over Lightning: https://github.com/lightning/bolts/blob/master/11-payment-encoding.md */
import { bech32 } from '@scure/base';
import { Unreadable } from '../../nostr/Unreadable.ts';

/** In millionths of a millionth of a bitcoin. */
const units = new Map([
  ['', 1e12],
  ['m', 1e9],
  ['u', 1e6],
  ['n', 1e3],
  ['p', 1],
]);
const SATOSHI = 1e4;

export function isLightningInvoice(text: string): boolean {
  return /^\s*(lnbc|lntb)[0-9a-zA-Z]+\s*$/.test(text);
}

/** Returns whole satoshis; 0 when the payer chooses. Fails when this is no invoice, or a damaged one. */
export function getPaymentRequestAmount(invoice: string): number {
  const { prefix = '' } = bech32.decodeUnsafe(invoice.trim(), false) ?? {};
  const parts = /^ln(?:bc|tb)(\d*)([munp]?)$/.exec(prefix);
  if (!parts) throw new Unreadable('This is no readable invoice');
  const [, number, unit = ''] = parts;
  return Math.floor((Number(number) * (units.get(unit) ?? 0)) / SATOSHI);
}
