/** A wallet that pays for somebody: https://github.com/nostr-protocol/nips/blob/master/47.md */
export interface NostrWalletConnection {
  relays: string[];
  lud16?: string;
}

export const NostrWalletConnection = {
  /** Returns nothing for any other text. Fails when the address is damaged. */
  fromURI(uri = ''): NostrWalletConnection | undefined {
    if (!uri.startsWith('nostr+walletconnect://')) return undefined;
    const { searchParams } = new URL(uri);
    const lud16 = searchParams.get('lud16');
    return { relays: searchParams.getAll('relay'), ...(lud16 !== null && { lud16 }) };
  },
};
