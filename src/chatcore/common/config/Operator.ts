import type { SignerConfigs } from '../../../nostr/signers/SignerConfigs.ts';

/** A server, and where else it answers when its name is not found. */
export interface Endpoint {
  address: string;
  alias?: string;
}

/** `urls` begin with stun: or turn:. A TURN server passes calls on, and wants a name and a secret for it. */
export interface IceServer {
  urls: string;
  username?: string;
  credential?: string;
}

/** An account that finds a circle, and in each of its circles a conversation. Keys are public, in hexadecimal. */
export interface Demo {
  accountKey: string;
  accountPicture: string;
  relayUrl: string;
  contactKey: string;
  contactPicture: string;
}

/** Pages for people's browser. */
export interface WebPages {
  /** People agree to these two. */
  privacyPolicy: string;
  termsOfService: string;
  /** Where people reach the makers of the app. */
  contact?: string;
  sourceCode?: string;
}

/** A thank-you that people wear. Its pictures are addresses. */
export interface Badge {
  badgeId: string;
  identifies: string;
  badgeName: string;
  description: string;
  badgeImageUrl: string;
  thumbUrl: string;
}

/** What the app has to know to open its circles to the rest of Nostr. */
export interface ExtendedFeatures {
  badges: Badge[];
  /** The host of the Lightning addresses of people who have none of their own: "npub…@" and this. */
  lightningDomain: string;
}

/** The servers that the app uses, as chosen when it is built. Features whose server is absent are not offered. */
export interface Operator {
  /** Signs the configuration that all clients follow. */
  publisherKey?: string;
  /** Where links to the app lead: "https://…" without a path. */
  webOrigin: string;
  webPages?: WebPages;
  /** Shows people what a link with "nostr:" names, which stands after it: "https://…/". */
  nostrWebGatewayPrefix?: string;
  /** Where the service for hosted circles answers: "https://…" without a path. */
  circleApiBaseUrl?: string;
  /** Takes files where the user and the circle have no server of their own. */
  fileServer: { type: 'blossom' | 'filedrop' | 'nip96'; url: string };
  /** Addresses of file servers that don't work with the app: nobody can add them. */
  unsupportedFileServers?: string[];
  /** The host of a file server that speaks the older "pomf" way. */
  pomfHost?: string;
  /** Relays that people can join by a short name, in lower case. The first ones are suggested. */
  presetRelays: Record<string, string>;
  /** Where devices learn how others reach them, for calls: STUN and TURN servers. */
  iceServers?: IceServer[];
  /** Apps for Android that may hold people's keys. */
  signerApps: SignerConfigs;
  /** The account for people who examine the app before it is published, as app stores do. */
  demo?: Demo;
  /** With them, people also have messages from other apps, public channels and relay groups among their chats. */
  extendedFeatures?: ExtendedFeatures;
  /** Stands in for Bluetooth where the app is tried out. */
  meshHubUrl?: string;
  endpoints: {
    /** The relay that also knows the profiles of people from elsewhere. */
    publicRelay: Endpoint;
    circleRelay?: Endpoint;
    webHost?: Endpoint;
    mintHost?: Endpoint;
    relayGroupsServer?: Endpoint;
    /** Wakes phones whose app is closed. A page that is served over https reaches it only with wss://. */
    pushRelay?: Endpoint;
  };
}

/** The operator as `operator.json` names it: only the page knows where it came from. */
export type WrittenOperator = Omit<Operator, 'webOrigin'> & Partial<Pick<Operator, 'webOrigin'>>;
