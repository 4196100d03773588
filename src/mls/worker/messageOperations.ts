import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { createApplicationMessage } from 'ts-mls';
import { Nip104 } from '../../nostr/codecs/chats/Nip104.ts';
import { currentUnixTimestampSeconds } from '../../nostr/currentUnixTimestampSeconds.ts';
import { Event } from '../../nostr/Event.ts';
import type { MlsEngine } from '../MlsEngine.ts';
import type { EngineParts } from './EngineParts.ts';
import type { Group } from './Group.ts';
import { sealGroupEvent } from './groupEvent.ts';
import { encodePrivateMessage } from './mlsMessages.ts';
import { readEvents } from './readEvents.ts';

/**
 * How far ahead a message may be dated, in seconds. Relays refuse events that are dated a quarter of an hour ahead. And
 * an answer is dated after what it answers, so one clock that is far ahead would keep everybody from writing.
 */
const MOST_AHEAD = 300;

export function messageOperations(parts: EngineParts) {
  const { groups, suite } = parts;
  return {
    async createMessageForGroup(groupId, innerEvent, expiration, alongside) {
      const text = utf8ToBytes(JSON.stringify(Event.toJson(innerEvent)));
      // Relays sort messages by this date. So it is the date of the inner event, as far as relays accept it.
      const now = currentUnixTimestampSeconds();
      const createdAt = Math.min(Math.max(innerEvent.createdAt, now), now + MOST_AHEAD);
      const encrypt = async (group: Group) => {
        const { address, epoch } = group;
        const made = await createApplicationMessage(await group.state(), text, suite);
        group.useKeys(epoch.id, made.newState);
        const message = encodePrivateMessage(made.privateMessage);
        return { event: sealGroupEvent(address, message, { expiration, createdAt }) };
      };
      return groups.change(bytesToHex(groupId), encrypt, alongside);
    },

    async processMessageForGroup(events, alongside) {
      const [nostrGroupId, ...others] = new Set(
        events.map((event) => Nip104.decodeGroupEvent(event).groupId),
      );
      if (!nostrGroupId) return [];
      if (others.length) throw new Error('These events are of several groups');
      const id = await groups.idOf(nostrGroupId);
      if (id) return readEvents(id, events, parts, alongside);
      return events.map(({ id: event_id, createdAt: created_at }) => ({
        event_id,
        created_at,
        is_dropped: true,
      }));
    },

    async processStagedMessages(groupId, alongside) {
      return readEvents(bytesToHex(groupId), [], parts, alongside);
    },
  } satisfies Partial<MlsEngine>;
}
