import { useCallback, useMemo, useSyncExternalStore } from 'react';
import { Nip27 } from '../../nostr/codecs/identifiers/Nip27.ts';
import { nameMentions } from '../utils/nameMentions.ts';
import { useNames } from './useNames.ts';

/** Returns a text in which links to people are replaced with their present names. */
export function useNamedText(text: string): string {
  const { account } = useNames();
  const links = useMemo(() => Nip27.decodeProfileMention(text), [text]);
  const followNames = useCallback(
    (listener: () => void) => {
      const people = new Set(links.map(({ pubkey }) => pubkey));
      const stops = [...people].map((one) => account.getUserNotifier(one).subscribe(listener));
      return () => {
        for (const stop of stops) stop();
      };
    },
    [account, links],
  );
  return useSyncExternalStore(followNames, () => nameMentions(text, account, links).text);
}
