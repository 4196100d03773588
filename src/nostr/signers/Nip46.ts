/** Messages to and from a remote signer: https://github.com/nostr-protocol/nips/blob/master/46.md */
import { Failure } from '../../platform/Failure.ts';
import { asObject, asText, parseJson } from '../checked.ts';
import { expectKind } from '../codecs/reading.ts';
import { decryptAny } from '../decryptAny.ts';
import { Event } from '../Event.ts';
import type { Signer } from '../Signer.ts';
import { defaultPermissionsForNIP46 } from './permissions.ts';

export interface NIP46Command {
  method: string;
  params: (string | null)[];
}

/** Where a signer is to be found, and with which key it is spoken to. */
export interface RemoteSignerConnection {
  /** Empty until the signer has told it. */
  remotePubkey: string;
  relays: string[];
  secret?: string;
  clientPubkey?: string;
  clientPrivkey?: string;
}

/** The `result` may be the user's secret: it belongs in no log. */
export interface NIP46CommandResult {
  /** Of the request. */
  id: string;
  result: unknown;
  error?: string;
}

export const REMOTE_SIGNING = 24133;

export const NIP46Command = {
  connect: (remotePubkey: string, secret?: string) =>
    command('connect', remotePubkey, secret ?? null, defaultPermissionsForNIP46()),
  getPublicKey: () => command('get_public_key'),
  signEvent: (event: Event) => command('sign_event', JSON.stringify(Event.toJson(event))),
  nip04Encrypt: (peer: string, text: string) => command('nip04_encrypt', peer, text),
  nip04Decrypt: (peer: string, payload: string) => command('nip04_decrypt', peer, payload),
  nip44Encrypt: (peer: string, text: string) => command('nip44_encrypt', peer, text),
  nip44Decrypt: (peer: string, payload: string) => command('nip44_decrypt', peer, payload),
};

/** `client` holds a key that is only for speaking with the signer. */
export const Nip46 = {
  async encode(
    { id, remotePubkey, command }: { id: string; remotePubkey: string; command: NIP46Command },
    client: Signer,
  ): Promise<Event> {
    const content = await client.encryptNip44(JSON.stringify({ id, ...command }), remotePubkey);
    return Event.from({ kind: REMOTE_SIGNING, tags: [['p', remotePubkey]], content }, client);
  },

  async decode(event: Event, client: Signer): Promise<NIP46CommandResult> {
    expectKind(event, 'nip46', REMOTE_SIGNING);
    const text = await decryptAny(event.content, event.pubkey, client);
    const { id, result, error } = asObject(parseJson(text));
    return { id: asText(id), result, ...(error != null && { error: asText(error) }) };
  },

  /** The address that a signer shows, to be pasted here. */
  parseBunkerUri(uri: string): RemoteSignerConnection {
    const { publicKey, ...connection } = parseUri(uri, 'bunker://', 'Invalid bunker URI format.');
    return { ...connection, remotePubkey: publicKey };
  },

  /** The address that is shown here, for the signer to read. */
  parseNostrConnectUri(uri: string): RemoteSignerConnection {
    const error = 'Invalid nostr connect URI format.';
    const { publicKey, ...connection } = parseUri(uri, 'nostrconnect://', error);
    return { ...connection, remotePubkey: '', clientPubkey: publicKey };
  },
};

function command(method: string, ...params: (string | null)[]): NIP46Command {
  return { method, params };
}

function parseUri(uri: string, scheme: string, error: string) {
  // Some signers encode the whole query at once. What they don't encode may have a plus in it that means no blank.
  const text = uri.includes('=') ? uri : decodeURIComponent(uri);
  if (!text.startsWith(scheme)) throw new Failure('SignerLinkError', error);
  const [publicKey = '', ...query] = text.slice(scheme.length).split('?');
  if (!publicKey) throw new Failure('SignerLinkError', 'Missing remote signer pubkey.');
  const values = new URLSearchParams(query.join('?').replaceAll('+', '%2B'));
  return {
    publicKey: publicKey.toLowerCase(),
    relays: values.getAll('relay'),
    secret: values.getAll('secret').at(-1),
  };
}
