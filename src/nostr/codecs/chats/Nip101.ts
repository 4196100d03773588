/** How two people agree on a secret chat, in which each goes by an alias key. */
import { asInteger, asObject, parseJson } from '../../checked.ts';
import { Event } from '../../Event.ts';
import type { Signer } from '../../Signer.ts';
import { SESSION_UPDATE as UPDATE } from '../../signedKinds.ts';
import { expectKind, lastTag, textOf } from '../reading.ts';

/** One step of the agreement. */
export interface KeyExchangeSession {
  /** The id of the request that began it. */
  sessionId: string;
  kind: number;
  createTime: number;
  fromPubkey: string;
  fromAliasPubkey: string;
  toPubkey: string;
  expiration?: number;
  interval?: number;
  relay?: string;
}

const REQUEST = 10100;
const ACCEPT = 10101;
const REJECT = 10102;
const CLOSE = 10103;

export const Nip101 = {
  /** Goes on under a new alias key. */
  update(
    {
      aliasPubkey,
      receiver,
      sessionId,
    }: { aliasPubkey: string; receiver: string; sessionId: string },
    signer: Signer,
  ): Promise<Event> {
    const tags = [
      ['p', receiver, aliasPubkey],
      ['e', sessionId],
    ];
    return Event.from({ kind: UPDATE, tags }, signer);
  },

  getRequest: decoderOf(REQUEST),
  getAccept: decoderOf(ACCEPT),
  getReject: decoderOf(REJECT),
  getClose: decoderOf(CLOSE),
  getUpdate: decoderOf(UPDATE),

  decode(event: Event): KeyExchangeSession {
    const [, toPubkey = '', fromAliasPubkey = ''] = lastTag(event.tags, 'p', 3);
    const [, requestId = ''] = lastTag(event.tags, 'e', 2);
    const terms = event.content ? asObject(parseJson(event.content)) : {};
    return {
      sessionId: event.kind === REQUEST ? event.id : requestId,
      kind: event.kind,
      createTime: event.createdAt,
      fromPubkey: event.pubkey,
      fromAliasPubkey,
      toPubkey,
      expiration: optionalInteger(terms.expiration),
      interval: optionalInteger(terms.interval),
      relay: textOf(terms.r),
    };
  },
};

function decoderOf(kind: number) {
  return (event: Event): KeyExchangeSession => {
    expectKind(event, 'nip101', kind);
    return Nip101.decode(event);
  };
}

function optionalInteger(value: unknown): number | undefined {
  return value === undefined || value === null ? undefined : asInteger(value);
}
