import type { Operator } from '../src/chatcore/common/config/Operator.ts';
import type { Peers } from './startPeers.ts';

const presets = ['varlo', 'damus', 'nos', 'primal', 'yabu', 'nostrband'];

export const signerApps = {
  amber: { packageName: 'com.greenart7c3.nostrsigner', displayName: 'Amber' },
  nostr_aegis: { packageName: 'com.aegis.app', displayName: 'Aegis' },
  nowser: { packageName: 'com.github.haorendashu.nowser', displayName: 'Nowser' },
};

/** This machine's servers in the place of a real operator's. It publishes nothing: nobody has its key. */
export function localOperator(
  { relayUrl, hostedBase, fileUrl }: Peers,
  webOrigin = 'http://localhost:5173',
): Operator {
  const at = (address: string) => ({ address, alias: '' });
  const files = at(new URL(fileUrl).host);
  return {
    publisherKey: '',
    webOrigin,
    webPages: {
      privacyPolicy: `${webOrigin}/privacy`,
      termsOfService: `${webOrigin}/terms`,
    },
    nostrWebGatewayPrefix: `${webOrigin}/nostr/`,
    circleApiBaseUrl: hostedBase,
    fileServerUrl: fileUrl,
    pomfHost: '',
    presetRelays: Object.fromEntries(presets.map((name) => [name, relayUrl])),
    signerApps,
    endpoints: {
      publicRelay: at(relayUrl),
      circleRelay: at(hostedBase.replace('http', 'ws')),
      webHost: files,
      mintHost: files,
      relayGroupsServer: at(relayUrl),
      pushRelay: at(relayUrl),
    },
  };
}
