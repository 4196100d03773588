import { type ReactNode, type Ref, Suspense, useImperativeHandle, useRef, useState } from 'react';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { KnButton } from '../../vl_common/component/button/KnButton.tsx';
import { KnText } from '../../vl_common/component/KnText.tsx';
import { passFocusOn } from '../../vl_common/component/page/passFocusOn.ts';
import { ColorToken } from '../../vl_theme/ColorToken.ts';
import { Input, type InputType } from '../input/Input.tsx';
import type { InputMoreItem } from '../input/InputMoreItem.ts';
import type { TextField } from '../input/TextField.ts';
import type { VoiceRecorder } from '../input/VoiceRecorder.ts';
import styles from './Chat.module.css';
import { ChatList, type ChatListProps, type ChatListState } from './ChatList.tsx';
import { takeDroppedFiles } from './takeDroppedFiles.ts';

/** What is shown instead of the input bar in chats where people cannot write. */
export interface ChatHintParam {
  text: string;
  /** Makes a button of it. */
  onTap?: () => void;
}

export interface ChatState extends ChatListState {
  /** Puts the focus into the field, so that the keyboard opens. */
  inputFocus(): void;
  /** Shows the entries of the "+" below the field, or hides them. */
  changeInputType(type: InputType): void;
  /** Null in a chat where people cannot write. */
  readonly inputField: TextField | null;
}

export interface ChatProps extends ChatListProps {
  bottomHintParam?: ChatHintParam;
  /** A line above the input bar, for what people should know before they write. */
  statusText?: string | undefined;
  /** Makes a button of that line. */
  onStatusTap?: (() => void) | undefined;
  /**
   * The text in the field, which the chat follows and changes. Without it the field keeps its text to itself, and styles
   * it.
   */
  inputText$?: ValueNotifier<string>;
  /**
   * Gets the text as it was typed. It has left the field, and comes back if this returns false. The next text may be
   * sent before this promise resolves, so the function has to keep the order.
   */
  onSendPressed: (text: string) => Promise<boolean>;
  onInputFocusGained?: () => void;
  /** The entries of the "+": what can be sent beside texts. */
  inputMoreItems?: readonly InputMoreItem[];
  onContentInserted?: (picture: File) => void;
  /** Gets what people drag into the chat on a computer. */
  onFilesDropped?: (files: File[]) => void;
  voiceRecorder?: VoiceRecorder | undefined;
  /** The message that is being answered, above the field. */
  replyWidget?: ReactNode;
  /** Buttons that lead to other places in the conversation. They lie above the input bar, like `mentionListWidget`. */
  highlightMessageWidget?: ReactNode;
  mentionListWidget?: ReactNode;
  ref?: Ref<ChatState>;
}

/** The message area of an open conversation and the bar to write in. */
export function Chat(props: ChatProps) {
  const { bottomHintParam, onStatusTap, statusText, ref } = props;
  const list = useRef<ChatListState>(null);
  const input = useRef<TextField>(null);
  const [ownText$] = useState(() => new ValueNotifier(''));
  const [inputType$] = useState(() => new ValueNotifier<InputType>('default'));

  useImperativeHandle(ref, () => ({
    scrollToMessage: (id) => list.current?.scrollToMessage(id),
    scrollToNewestMessage: () => list.current?.scrollToNewestMessage(),
    holdMessage: (id) => list.current?.holdMessage(id),
    inputFocus: () => input.current?.focus(),
    changeInputType(type) {
      inputType$.value = type;
    },
    get inputField() {
      return input.current;
    },
  }));

  return (
    <div className={styles.chat} {...takeDroppedFiles(!bottomHintParam && props.onFilesDropped)}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: with keys people close the panel where they have opened it */}
      <div
        style={{ display: 'contents' }}
        onClick={() => {
          inputType$.value = 'default';
        }}
      >
        <ChatList {...props} ref={list} />
      </div>
      <div className={styles.above}>
        {props.highlightMessageWidget}
        {props.mentionListWidget}
      </div>
      {statusText && !bottomHintParam && (
        <div className={styles.status} role="status">
          {onStatusTap ? (
            <button type="button" className={styles.statusButton} onClick={onStatusTap}>
              <KnText.bodyMedium colorToken={ColorToken.primary}>{statusText}</KnText.bodyMedium>
            </button>
          ) : (
            <KnText.labelSmall colorToken={ColorToken.onSurfaceVariant}>
              {statusText}
            </KnText.labelSmall>
          )}
        </div>
      )}
      {bottomHintParam ? (
        <BottomHint {...bottomHintParam} />
      ) : (
        <Suspense>
          <Input
            field={input}
            isStyled={!props.inputText$}
            text$={props.inputText$ ?? ownText$}
            onSendPressed={props.onSendPressed}
            onFocusGained={props.onInputFocusGained}
            replyWidget={props.replyWidget}
            inputType$={inputType$}
            inputMoreItems={props.inputMoreItems}
            onContentInserted={props.onContentInserted}
            voiceRecorder={props.voiceRecorder}
          />
        </Suspense>
      )}
    </div>
  );
}

function BottomHint({ text, onTap }: ChatHintParam) {
  return (
    <div ref={passFocusOn} className={styles.hint}>
      {onTap ? (
        <KnButton.filled expanded onTap={onTap}>
          {text}
        </KnButton.filled>
      ) : (
        <KnText.bodyMedium colorToken={ColorToken.onSurfaceVariant}>{text}</KnText.bodyMedium>
      )}
    </div>
  );
}
