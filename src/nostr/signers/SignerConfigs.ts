/** An app that may hold the user's key. */
export interface SignerConfig {
  packageName: string;
  displayName: string;
  icon: string;
}

/** By the keys under which choices are stored, in the order in which they are offered. */
const signers = new Map<string, SignerConfig>([
  [
    'amber',
    {
      packageName: 'com.greenart7c3.nostrsigner',
      displayName: 'Amber',
      icon: 'icon_login_amber.png',
    },
  ],
  ['nostr_aegis', { packageName: 'com.aegis.app', displayName: 'Aegis', icon: 'aegis.png' }],
  [
    'nowser',
    {
      packageName: 'com.github.haorendashu.nowser',
      displayName: 'Nowser',
      icon: 'nowser.png',
    },
  ],
]);

export const SignerConfigs = {
  getConfig: (key: string): SignerConfig | undefined => signers.get(key),
  getAvailableSigners: (): string[] => [...signers.keys()],
};
