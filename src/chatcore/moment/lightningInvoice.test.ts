import { bech32 } from '@scure/base';
import { expect, test } from 'vitest';
import { getPaymentRequestAmount, isLightningInvoice } from './lightningInvoice.ts';

const invoice = (prefix: string) => bech32.encode(prefix, [1, 2, 3], false);

test.each([
  ['lnbc2500u', 250_000],
  ['lnbc1', 100_000_000],
  ['lntb20m', 2_000_000],
  ['lnbc15n', 1],
  ['lnbc9678785340p', 967_878],
  ['lnbc', 0],
])('%s asks for %i satoshis', (prefix, amount) => {
  expect(getPaymentRequestAmount(` ${invoice(prefix)}`)).toBe(amount);
});

test('what is damaged, or no invoice, has no amount', () => {
  const damaged = invoice('lnbc10u').replace('lnbc10u', 'lnbc90u');
  for (const text of ['', 'hello', damaged, invoice('npub'), invoice('lnbc1x')])
    expect(() => getPaymentRequestAmount(text)).toThrow('This is no readable invoice');
});

test.each([
  [' lnbc1qqQ ', true],
  ['LNBC1QQ', false],
  ['lnbc1qq and more', false],
])('%j may be an invoice: %s', (text, expected) => {
  expect(isLightningInvoice(text)).toBe(expected);
});
