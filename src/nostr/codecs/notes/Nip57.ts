/** Receipts for money sent over Lightning: https://github.com/nostr-protocol/nips/blob/master/57.md */
import type { Event } from '../../Event.ts';
import type { NostrTasks } from '../../NostrTasks.ts';
import { expectKind, lastText, lastValue } from '../reading.ts';
import { embeddedEvent } from './embeddedEvent.ts';

export interface ZapReceipt {
  paidAt: number;
  /** The service that has received the money. */
  zapper: string;
  /** The paid invoice. */
  bolt11: string;
  preimage: string;
  /** The request, as its sender signed it. */
  description: string;
  recipient: string;
  eventId?: string;
  /** What the sender says, if there is a request. */
  content?: string;
  sender?: string;
}

const REQUEST = 9734;
const RECEIPT = 9735;

export const Nip57 = {
  async getZapReceipt(event: Event, tasks: Pick<NostrTasks, 'isValid'>): Promise<ZapReceipt> {
    expectKind(event, 'nip57', RECEIPT);
    const { tags } = event;
    const description = lastValue(tags, 'description');
    const signed = description ? await embeddedEvent(description, tasks) : undefined;
    // Anybody could pass off another event as a request, and its author as the sender.
    const request = signed?.kind === REQUEST ? signed : undefined;
    return {
      paidAt: event.createdAt,
      zapper: event.pubkey,
      bolt11: lastText(tags, 'bolt11'),
      preimage: lastText(tags, 'preimage'),
      description: description ?? '',
      recipient: lastText(tags, 'p'),
      eventId: lastValue(tags, 'e'),
      content: description === undefined ? undefined : (request?.content ?? ''),
      sender: request?.pubkey,
    };
  },
};
