import { memo } from 'react';
import { DrawSafely } from '../../vl_common/component/DrawSafely.tsx';
import { useToday } from '../../vl_common/utils/useToday.ts';
import type { Localized } from '../../vl_localizable/Localized.ts';
import { Message } from '../message/Message.tsx';
import { UserName } from '../message/UserName.tsx';
import type { UIMessage } from '../models/UIMessage.ts';
import styles from './ChatBlock.module.css';
import type { ChatUIConfig } from './ChatUIConfig.ts';
import type { ChatListItem } from './calculateChatMessages.ts';
import { getVerboseDateTimeRepresentation } from './getVerboseDateTimeRepresentation.ts';

interface ChatBlockProps {
  items: readonly ChatListItem[];
  days: Intl.DateTimeFormat;
  text: Localized['text'];
  uiConfig: ChatUIConfig;
}

/** Some rows of a conversation. For a new row only its own block is drawn again, which matters on slow phones. */
export const ChatBlock = memo(function ChatBlock(props: ChatBlockProps) {
  const { items, days, text, uiConfig } = props;
  return (
    <div className={styles.block} data-block>
      {items.map((item) =>
        item.kind === 'date' ? (
          <Time key={item.id} time={item.time} days={days} text={text} />
        ) : (
          <Row key={item.id} {...item} uiConfig={uiConfig} />
        ),
      )}
    </div>
  );
}, drawsTheSame);

function drawsTheSame(before: ChatBlockProps, now: ChatBlockProps): boolean {
  const { items, days, uiConfig } = now;
  return (
    before.days === days &&
    before.uiConfig === uiConfig &&
    before.items.length === items.length &&
    before.items.every((item, index) => isSame(item, items[index]))
  );
}

function isSame(item: ChatListItem, other: ChatListItem | undefined): boolean {
  if (item.kind === 'date' || other?.kind !== 'message') return item.id === other?.id;
  return item.message === other.message && item.showName === other.showName;
}

interface TimeProps extends Pick<ChatBlockProps, 'days' | 'text'> {
  time: number;
}

function Time({ time, days, text }: TimeProps) {
  useToday();
  return (
    <div className={styles.date}>
      {getVerboseDateTimeRepresentation(new Date(time), days, text)}
    </div>
  );
}

interface RowProps {
  message: UIMessage;
  showName: boolean;
  uiConfig: ChatUIConfig;
}

/** A message from others may be such that it cannot be drawn: then only its own row is empty. */
const Row = memo(function Row({ message, showName, uiConfig }: RowProps) {
  if (message.type === 'system') {
    return (
      <div data-id={message.id}>
        <DrawSafely>{uiConfig.systemMessageBuilder(message)}</DrawSafely>
      </div>
    );
  }
  return (
    <DrawSafely instead={<div data-id={message.id} />}>
      {/* Outside of the row, which so keeps its height when an older page brings the name to an earlier row. */}
      {showName && <UserName user={message.author} />}
      <Message message={message} uiConfig={uiConfig} />
    </DrawSafely>
  );
});
