import { asInteger, asObject, asText, parseJson } from '../../../nostr/checked.ts';
import { Unreadable } from '../../../nostr/Unreadable.ts';

export const EOnionHostOption = { no: 0, whenAvailable: 1, required: 2 } as const;
export type EOnionHostOption = (typeof EOnionHostOption)[keyof typeof EOnionHostOption];

/** Kept beside the operator's configuration. What goes through Tor is decided elsewhere. */
export interface ProxySettings {
  turnOnProxy: boolean;
  socksProxyHost: string;
  socksProxyPort: number;
  onionHostOption: EOnionHostOption;
}

const usualSettings: ProxySettings = {
  turnOnProxy: false,
  socksProxyHost: '127.0.0.1',
  socksProxyPort: 9050,
  onionHostOption: EOnionHostOption.whenAvailable,
};

export const ProxySettings = {
  /** Returns the usual settings if the text cannot be read. */
  fromJsonString(text: string): ProxySettings {
    try {
      return read(asObject(parseJson(text)));
    } catch {
      return usualSettings;
    }
  },
};

function read(json: Record<string, unknown>): ProxySettings {
  const { turnOnProxy, socksProxyHost, socksProxyPort } = json;
  const onionHostOption = Object.values(EOnionHostOption).find((o) => o === json.onionHostOption);
  if (typeof turnOnProxy !== 'boolean' || onionHostOption === undefined) {
    throw new Unreadable('These are no proxy settings');
  }
  return {
    turnOnProxy,
    socksProxyHost: asText(socksProxyHost),
    socksProxyPort: asInteger(socksProxyPort),
    onionHostOption,
  };
}
