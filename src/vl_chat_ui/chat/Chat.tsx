import { type ReactNode, type Ref, useImperativeHandle, useRef } from 'react';
import type { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { KnButton } from '../../vl_common/component/button/KnButton.tsx';
import { Input } from '../input/Input.tsx';
import type { UIMessage } from '../models/UIMessage.ts';
import styles from './Chat.module.css';
import { ChatList, type ChatListState } from './ChatList.tsx';
import type { ChatUIConfig } from './ChatUIConfig.ts';

/** What stands in place of the input bar where nobody can write. */
export interface ChatHintParam {
  text: string;
  onTap: () => void;
}

export interface ChatState {
  /** Brings the message to the middle and lights it up. Only for one among `messages`. */
  scrollToMessage(id: string): void;
  scrollToNewestMessage(): void;
  /** The keyboard opens. */
  inputFocus(): void;
  inputUnFocus(): void;
}

export interface ChatProps {
  /** Newest first. A new array for each change; messages that did not change stay the same objects. */
  messages: readonly UIMessage[];
  showAuthorNames: boolean;
  /** The chat opens at this message instead of the newest one. */
  anchorMsgId?: string;
  /** False while newer messages than these are stored. */
  atNewestMessage: boolean;
  noMoreOlderMessages: boolean;
  /** Called once at a time: until the promise resolves nothing more is asked for. */
  onLoadOlder: () => Promise<void>;
  onLoadNewer: () => Promise<void>;
  uiConfig: ChatUIConfig;

  bottomHintParam?: ChatHintParam;
  /** What is being written. The draft may be put in from outside, and is heard of here. */
  inputText$: ValueNotifier<string>;
  /**
   * The text as it was typed. It has left the field, and comes back when the answer is false.
   * The next one may be sent before this one has its answer: whoever sends keeps the order.
   */
  onSendPressed: (text: string) => Promise<boolean>;
  onInputFocusGained?: () => void;
  /** The message that is being answered, above the field. */
  replyWidget?: ReactNode;
  ref?: Ref<ChatState>;
}

/** The message area of an open conversation and the bar to write in. */
export function Chat(props: ChatProps) {
  const { bottomHintParam, ref } = props;
  const list = useRef<ChatListState>(null);
  const input = useRef<HTMLTextAreaElement>(null);

  useImperativeHandle(ref, () => ({
    scrollToMessage: (id) => list.current?.scrollToMessage(id),
    scrollToNewestMessage: () => list.current?.scrollToNewestMessage(),
    inputFocus: () => input.current?.focus(),
    inputUnFocus: () => input.current?.blur(),
  }));

  return (
    <div className={styles.chat}>
      <ChatList {...props} ref={list} />
      {bottomHintParam ? (
        <div className={styles.hint}>
          <KnButton.filled expanded onTap={bottomHintParam.onTap}>
            {bottomHintParam.text}
          </KnButton.filled>
        </div>
      ) : (
        <Input
          field={input}
          text$={props.inputText$}
          onSendPressed={props.onSendPressed}
          onFocusGained={props.onInputFocusGained}
          replyWidget={props.replyWidget}
        />
      )}
    </div>
  );
}
