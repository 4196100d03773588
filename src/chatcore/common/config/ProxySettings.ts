import { asInteger, asObject, asText, parseJson } from '../../../nostr/checked.ts';
import { Unreadable } from '../../../nostr/Unreadable.ts';

export const EOnionHostOption = { no: 0, whenAvailable: 1, required: 2 } as const;
export type EOnionHostOption = (typeof EOnionHostOption)[keyof typeof EOnionHostOption];

/** Kept with the operator's configuration. What goes through Tor is decided elsewhere. */
export interface ProxySettings {
  turnOnProxy: boolean;
  socksProxyHost: string;
  socksProxyPort: number;
  onionHostOption: EOnionHostOption;
}

export const ProxySettings = {
  default: {
    turnOnProxy: false,
    socksProxyHost: '127.0.0.1',
    socksProxyPort: 9050,
    onionHostOption: EOnionHostOption.whenAvailable,
  },

  fromJsonString(text: string): ProxySettings {
    const { turnOnProxy, socksProxyHost, socksProxyPort, onionHostOption } = asObject(
      parseJson(text),
    );
    const option = Object.values(EOnionHostOption).find((known) => known === onionHostOption);
    if (typeof turnOnProxy !== 'boolean' || option === undefined) {
      throw new Unreadable('These are no proxy settings');
    }
    return {
      turnOnProxy,
      socksProxyHost: asText(socksProxyHost),
      socksProxyPort: asInteger(socksProxyPort),
      onionHostOption: option,
    };
  },
};
