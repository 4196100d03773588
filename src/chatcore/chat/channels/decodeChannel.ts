import { Nip19 } from '../../../nostr/codecs/identifiers/Nip19.ts';

/** Of the events that create channels and describe them. */
const CHANNEL_KINDS = [40, 41];

export interface ChannelLink {
  channelId: string;
  /** Where it may be found. */
  relays: string[];
  /** Whether the link says that it leads to a channel. Many do not say what they are for. */
  isCertain: boolean;
}

/** Returns the channel that a link names by the event that created it. Returns nothing for any other text. */
export function decodeChannel(text: string): ChannelLink | undefined {
  const identifier = text.trim().replace(/^nostr:/i, '');
  const noteId = Nip19.decodeNote(identifier);
  if (noteId) return { channelId: noteId, relays: [], isCertain: false };
  const { prefix, special, relays, kind } = Nip19.decodeShareableEntity(identifier);
  if (prefix !== 'nevent') return undefined;
  const link = { channelId: special, relays, isCertain: kind !== undefined };
  return kind === undefined || CHANNEL_KINDS.includes(kind) ? link : undefined;
}
