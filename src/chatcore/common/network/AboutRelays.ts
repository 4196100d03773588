/** What relays say about themselves: https://github.com/nostr-protocol/nips/blob/master/11.md */
import { asObject, parseJson } from '../../../nostr/checked.ts';
import { isValidPubKey } from '../../../nostr/isValidPubKey.ts';
import { readText } from '../../../platform/readBeginning.ts';
import type { CoreNeeds } from '../../CoreNeeds.ts';
import type { RunningWork } from '../thread/RunningWork.ts';

/** In milliseconds. */
const PATIENCE = 5000;

export interface RelayLimits {
  /** How many subscriptions can be open at once. */
  subscriptions: number;
  /** In bytes. A relay ends the connection when a longer frame comes. */
  frame: number;
}

/** Many relays have these, and don't say so. No relay is asked for more, whatever it says. */
const usualLimits: RelayLimits = { subscriptions: 10, frame: 131_072 };

interface RelayInformation {
  publicKey: string | undefined;
  limits: RelayLimits;
}

/** Each relay is asked once in a stay, and again only if it has not answered. */
export class AboutRelays {
  private readonly answers = new Map<string, Promise<RelayInformation | undefined>>();
  private readonly limits = new Map<string, RelayLimits>();

  constructor(
    private readonly needs: Pick<CoreNeeds, 'httpFetch'>,
    private readonly work: RunningWork,
  ) {}

  /** Returns the key with which the relay signs its own events, or nothing if it names none. */
  async fetchRelayKey(relay: string): Promise<string | undefined> {
    return (await this.read(relay))?.publicKey;
  }

  /** Returns the usual limits as long as the relay has named no others. */
  limitsOf(relay: string): RelayLimits {
    return this.limits.get(relay) ?? usualLimits;
  }

  /** Returns nothing without an answer: many relays have no such document, or none for web pages. */
  read(relay: string): Promise<RelayInformation | undefined> {
    const reading = this.answers.get(relay) ?? this.fetch(relay);
    this.answers.set(relay, reading);
    return reading;
  }

  private async fetch(relay: string): Promise<RelayInformation | undefined> {
    const signal = AbortSignal.any([this.work.signal, AbortSignal.timeout(PATIENCE)]);
    const headers = { Accept: 'application/nostr+json' };
    try {
      const response = await this.needs.httpFetch(relay.replace(/^ws/i, 'http'), {
        headers,
        signal,
      });
      const information = readInformation(asObject(parseJson(await readText(response))));
      this.limits.set(relay, information.limits);
      return information;
    } catch {
      this.answers.delete(relay);
      return undefined;
    }
  }
}

function readInformation({ limitation, pubkey }: Record<string, unknown>): RelayInformation {
  const isKey = typeof pubkey === 'string' && isValidPubKey(pubkey);
  const told = asObject(limitation ?? {});
  const limitIn = (name: string, usual: number) => {
    const value = told[name];
    return typeof value === 'number' && value > 0 ? value : usual;
  };
  const { subscriptions, frame } = usualLimits;
  return {
    publicKey: isKey ? pubkey.toLowerCase() : undefined,
    limits: {
      subscriptions: Math.min(limitIn('max_subscriptions', subscriptions), subscriptions),
      frame: limitIn('max_message_length', frame),
    },
  };
}
