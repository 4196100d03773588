/** What people pay over Lightning: https://github.com/lightning/bolts/blob/master/11-payment-encoding.md */

export function isLightningInvoice(text: string): boolean {
  return /^\s*(lnbc|lntb)[0-9a-zA-Z]+\s*$/.test(text);
}
