import type { ReactNode } from 'react';
import { useLongPress } from '../../vl_common/utils/useLongPress.ts';
import type { ChatGeneralHandler } from '../handler/ChatGeneralHandler.ts';
import styles from './HeldToMention.module.css';

interface HeldToMentionProps {
  chat: ChatGeneralHandler;
  pubkey: string;
  children: ReactNode;
}

/** A long press on somebody's picture mentions them in the text that is being written. */
export function HeldToMention({ chat, pubkey, children }: HeldToMentionProps) {
  const press = useLongPress(() => {
    chat.chatState?.inputFocus();
    chat.mentionHandler.addMentionText(pubkey);
  });
  return (
    <div className={styles.held} {...press}>
      {children}
    </div>
  );
}
