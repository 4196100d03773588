import { isValidPubKey } from '../../../nostr/isValidPubKey.ts';
import type {
  Badge,
  Endpoint,
  ExtendedFeatures,
  IceServer,
  WebPages,
  WrittenOperator,
} from './Operator.ts';

/** Returns the value, or fails with a sentence that begins with its name. */
type Reader<Value> = (value: unknown, name: string) => Value;
type Readers<Type> = { [Name in keyof Type]-?: Reader<Type[Name]> };

const text = textThat('a text', (value) => value !== '');
const publicKey = textThat('a public key of 64 hexadecimal digits', isValidPubKey);
const eventId = textThat('the id of an event, 64 hexadecimal digits', isValidPubKey);
const webAddress = textThat('an address that begins with https://', (value) =>
  ['https:', 'http:'].includes(protocolOf(value)),
);
const webOrigin = textThat(
  'an address like https://chat.example, with nothing after the name',
  (value) => ['https:', 'http:'].includes(protocolOf(value)) && new URL(value).origin === value,
);
const relay = textThat('the address of a relay, which begins with wss://', (value) =>
  ['wss:', 'ws:'].includes(protocolOf(value)),
);
const iceServer = textThat(
  'the address of a server for calls, like stun:stun.example:3478',
  (value) => ['stun:', 'stuns:', 'turn:', 'turns:'].includes(protocolOf(value)),
);
const endpoint = object<Endpoint>({ address: text, alias: optional(text) });

const shortNames: Reader<Record<string, string>> = (value, name) => {
  const relays = byName(relay)(value, name);
  const wrongOne = Object.keys(relays).find((short) => short !== short.toLowerCase());
  if (wrongOne) throw new Error(`${within(name, wrongOne)} has to be written in lower case.`);
  return relays;
};

const operator = object<WrittenOperator>({
  publisherKey: optional(publicKey),
  webOrigin: optional(webOrigin),
  webPages: optional(
    object<WebPages>({
      privacyPolicy: webAddress,
      termsOfService: webAddress,
      contact: optional(webAddress),
      sourceCode: optional(webAddress),
    }),
  ),
  nostrWebGatewayPrefix: optional(webAddress),
  circleApiBaseUrl: optional(webOrigin),
  fileServer: object({ type: oneOf('blossom', 'filedrop', 'nip96'), url: webAddress }),
  unsupportedFileServers: optional(listOf(webAddress)),
  pomfHost: optional(text),
  presetRelays: shortNames,
  iceServers: optional(
    listOf(
      object<IceServer>({
        urls: iceServer,
        username: optional(text),
        credential: optional(text),
      }),
    ),
  ),
  signerApps: byName(object({ packageName: text, displayName: text })),
  demo: optional(
    object({
      accountKey: publicKey,
      accountPicture: webAddress,
      relayUrl: relay,
      contactKey: publicKey,
      contactPicture: webAddress,
    }),
  ),
  extendedFeatures: optional(
    object<ExtendedFeatures>({
      badges: listOf(
        object<Badge>({
          badgeId: eventId,
          identifies: text,
          badgeName: text,
          description: text,
          badgeImageUrl: webAddress,
          thumbUrl: webAddress,
        }),
      ),
      lightningDomain: text,
    }),
  ),
  meshHubUrl: optional(relay),
  endpoints: object({
    publicRelay: object<Endpoint>({ address: relay, alias: optional(relay) }),
    circleRelay: optional(endpoint),
    webHost: optional(endpoint),
    mintHost: optional(endpoint),
    relayGroupsServer: optional(endpoint),
    pushRelay: optional(endpoint),
  }),
});

/** Runs while the app is built, and fails with what is wrong: an app with a wrong operator could not start. */
export function readOperator(json: string): WrittenOperator {
  return operator(JSON.parse(json), '');
}

function textThat(description: string, isRight: (value: string) => boolean): Reader<string> {
  return (value, name) => {
    if (typeof value === 'string' && isRight(value)) return value;
    throw wrong(value, name, description);
  };
}

function oneOf<Word extends string>(...words: Word[]): Reader<Word> {
  return (value, name) => {
    const word = words.find((known) => known === value);
    if (word) return word;
    throw wrong(value, name, `one of these: ${words.join(', ')}`);
  };
}

function optional<Value>(read: Reader<Value>): Reader<Value | undefined> {
  return (value, name) => (value === undefined ? undefined : read(value, name));
}

function listOf<Value>(read: Reader<Value>): Reader<Value[]> {
  return (value, name) => {
    if (!Array.isArray(value)) throw wrong(value, name, 'a list: […]');
    return value.map((member, index) => read(member, `${name}[${index}]`));
  };
}

/** Reads an object with any names, whose values are all of one kind. */
function byName<Value>(read: Reader<Value>): Reader<Record<string, Value>> {
  return (value, name) => {
    const members = membersOf(value, name);
    return Object.fromEntries(
      Object.entries(members).map(([member, inner]) => [member, read(inner, within(name, member))]),
    );
  };
}

function object<Type>(readers: Readers<Type>): Reader<Type> {
  return (value, name) => {
    const members = membersOf(value, name);
    const unknown = Object.keys(members).find((member) => !Object.hasOwn(readers, member));
    if (unknown) throw new Error(`${within(name, unknown)} is no member that the app knows.`);
    const read = Object.entries<Reader<unknown>>(readers).map(([member, reader]) => [
      member,
      reader(members[member], within(name, member)),
    ]);
    return Object.fromEntries(read);
  };
}

function membersOf(value: unknown, name: string): Record<string, unknown> {
  if (typeof value === 'object' && value !== null && !Array.isArray(value)) return { ...value };
  throw wrong(value, name || 'The whole', 'an object: {…}');
}

function within(name: string, member: string): string {
  return name ? `${name}.${member}` : member;
}

function protocolOf(address: string): string {
  return URL.canParse(address) ? new URL(address).protocol : '';
}

function wrong(value: unknown, name: string, description: string): Error {
  const subject = value === undefined ? `${name} is missing. It` : name;
  return new Error(`${subject} has to be ${description}.`);
}
