import { useCallback, useSyncExternalStore } from 'react';
import { noticeContent } from '../../chatcore/chat/messages/noticeContent.ts';
import { useText } from '../utils/useText.ts';
import { describeNotice } from './describeNotice.ts';
import { useNames } from './useNames.ts';

/** A stored notice, with people's names as they are now. */
export function NoticeText({ content }: { content: string }) {
  const text = useText();
  const { account } = useNames();
  const followNames = useCallback(
    (listener: () => void) => {
      const people = noticeContent.read(content)?.people ?? [];
      account.getUserInfos([...people]).catch(console.error); // asks for names that are not known yet
      const stops = people.map((pubKey) => account.getUserNotifier(pubKey).subscribe(listener));
      return () => {
        for (const stop of stops) stop();
      };
    },
    [account, content],
  );
  return useSyncExternalStore(followNames, () => describeNotice(content, text, account));
}
