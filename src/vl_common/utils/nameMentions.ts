import type { Account } from '../../chatcore/account/Account.ts';
import { Nip27, type ProfileMention } from '../../nostr/codecs/identifiers/Nip27.ts';
import { getPublicName } from './getUserShowName.ts';

type People = Pick<Account, 'getUserNotifier'>;

/** Returns what stands in a text for a person. It is never the user's own name for them, since others may read it. */
export function mentionText(pubKey: string, account: People): string {
  return `@${getPublicName(account.getUserNotifier(pubKey).value)}`;
}

/** A text as people read it, with names in the place of links to people, and where these names are. */
export function nameMentions(
  text: string,
  account: People,
  links = Nip27.decodeProfileMention(text),
): { text: string; mentions: ProfileMention[] } {
  let named = '';
  let end = 0;
  const mentions = links.map((mention) => {
    const before = named + text.slice(end, mention.start);
    named = before + mentionText(mention.pubkey, account);
    end = mention.end;
    return { ...mention, start: before.length, end: named.length };
  });
  return { text: named + text.slice(end), mentions };
}
