import written from '../operator.json' with { type: 'json' };
import type { ExtendedFeatures, Operator } from '../src/chatcore/common/config/Operator.ts';
import type { Peers } from './startPeers.ts';

export const { signerApps } = written;
const presets = ['varlo', 'damus', 'nos', 'primal', 'yabu', 'nostrband'];

/** An operator whose servers are on this machine. It publishes no configuration. */
export function localOperator(
  { relayUrl, hostedBase, fileUrl, meshUrl }: Peers,
  webOrigin = 'http://localhost:5173',
): Operator {
  const files = { address: new URL(fileUrl).host };
  return {
    webOrigin,
    webPages: {
      privacyPolicy: `${webOrigin}/privacy`,
      termsOfService: `${webOrigin}/terms`,
      contact: `${webOrigin}/contact`,
      sourceCode: `${webOrigin}/source`,
    },
    nostrWebGatewayPrefix: `${webOrigin}/nostr/`,
    circleApiBaseUrl: hostedBase,
    fileServer: { type: 'filedrop', url: fileUrl },
    presetRelays: Object.fromEntries(presets.map((name) => [name, relayUrl])),
    signerApps,
    ...(process.env.EXTENDED && { extendedFeatures: localFeatures(fileUrl) }),
    meshHubUrl: meshUrl,
    endpoints: {
      publicRelay: { address: relayUrl },
      circleRelay: { address: hostedBase.replace('http', 'ws') },
      webHost: files,
      mintHost: files,
      relayGroupsServer: { address: relayUrl },
      pushRelay: { address: relayUrl },
    },
  };
}

/** What opens the circles to the rest of Nostr. */
export function localFeatures(fileUrl: string): ExtendedFeatures {
  return { badges: [], lightningDomain: new URL(fileUrl).host };
}
