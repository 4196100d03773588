import { Nip27, type ProfileMention } from '../../nostr/codecs/identifiers/Nip27.ts';

type Mentions = readonly ProfileMention[];

/** White space that is too thin to see. Apps find a link to a person only where white space follows it. */
const HAIR_SPACE = '\u200a';

/** A text that is being written, and whom the names in it stand for. Two people may have the same name. */
export class MentionedText {
  text = '';
  /** In the order of the text. */
  mentions: Mentions = [];
  /** Removed pieces of the text that name somebody. They come back with an undo, or when they were not sent. */
  private readonly removed = new Map<string, Mentions>();

  /** Follows a change that people, their keyboard or the app have made. The cursor is where the change ends. */
  change(text: string, cursor = text.length): void {
    const { text: before } = this;
    if (text === before) return;
    const shorter = Math.min(before.length, text.length);
    const same = sameEnd(before, text, Math.min(shorter, Math.max(0, text.length - cursor)));
    const start = sameBeginning(before, text, shorter - same);
    const inserted = text.slice(start, text.length - same);
    this.replace(start, before.length - same, inserted, this.recall(inserted));
  }

  /** Replaces a piece of the text. `mentions` are those of the inserted piece. */
  replace(start: number, end: number, inserted: string, mentions: Mentions): void {
    const { text, mentions: before } = this;
    const removed = before.filter((one) => one.start >= start && one.end <= end);
    this.remember(text.slice(start, end), moved(removed, -start));
    this.mentions = [
      ...before.filter((one) => one.end <= start),
      ...moved(mentions, start),
      ...moved(
        before.filter((one) => one.start >= end),
        start + inserted.length - end,
      ),
    ];
    this.text = text.slice(0, start) + inserted + text.slice(end);
  }

  /** Returns the mentions in the text as it is, or in one that has just left the field. */
  mentionsOf(text: string): Mentions {
    return text === this.text ? this.mentions : (this.removed.get(text) ?? []);
  }

  remember(text: string, mentions: Mentions): void {
    if (mentions.length) this.removed.set(text, mentions);
    else this.removed.delete(text);
  }

  private recall(inserted: string): Mentions {
    let longest = '';
    for (const piece of this.removed.keys())
      if (piece.length > longest.length && inserted.startsWith(piece)) longest = piece;
    return this.removed.get(longest) ?? [];
  }
}

/**
 * Returns the text as others get it: with a link to the person in the place of each name. A name that goes on with more
 * letters is a common word.
 */
export function encodeMentions(text: string, mentions: Mentions): string {
  return mentions.reduceRight((sent, mention) => {
    const next = text.charAt(mention.end);
    if (isLetter(next)) return sent;
    const gap = /\S/.test(next) ? HAIR_SPACE : '';
    const { end } = mention;
    return Nip27.encodeProfileMention([mention], sent.slice(0, end)) + gap + sent.slice(end);
  }, text);
}

function isLetter(character: string): boolean {
  return character.toLowerCase() !== character.toUpperCase() || /\d/.test(character);
}

function moved(mentions: Mentions, by: number): Mentions {
  return mentions.map((one) => ({ ...one, start: one.start + by, end: one.end + by }));
}

function sameBeginning(one: string, other: string, most: number): number {
  let length = 0;
  while (length < most && one.charCodeAt(length) === other.charCodeAt(length)) length++;
  return length;
}

function sameEnd(one: string, other: string, most: number): number {
  let length = 0;
  const codeAt = (text: string) => text.charCodeAt(text.length - 1 - length);
  while (length < most && codeAt(one) === codeAt(other)) length++;
  return length;
}
