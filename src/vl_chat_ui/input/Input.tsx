import { type KeyboardEvent, type ReactNode, type RefObject, useLayoutEffect } from 'react';
import type { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import styles from './Input.module.css';
import { SendButton } from './SendButton.tsx';

interface InputProps {
  field: RefObject<HTMLTextAreaElement | null>;
  text$: ValueNotifier<string>;
  onSendPressed: (text: string) => Promise<boolean>;
  onFocusGained?: () => void;
  replyWidget?: ReactNode;
}

export function Input({ field, text$, onSendPressed, onFocusGained, replyWidget }: InputProps) {
  const text = useNotifier(text$);
  const hint = useText()('vl_chat_ui.chat_input_hint_text');
  const isBlank = !text.trim();

  // Not the component's `value`: React would write a long text into the page with every key.
  useLayoutEffect(() => {
    if (field.current && field.current.value !== text) field.current.value = text;
  }, [field, text]);

  /** The text leaves the field at once, so that a second tap finds nothing to send. */
  async function send() {
    if (isBlank) return;
    text$.value = '';
    const isAccepted = await onSendPressed(text).catch((error: unknown) => {
      console.error('The text was not sent:', error);
      return false;
    });
    if (!isAccepted) text$.value = text$.value ? `${text}\n${text$.value}` : text;
  }

  function onKeyDown(event: KeyboardEvent) {
    // The keyboards of phones name no `code`: there Enter begins a new line.
    if (event.code !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
    event.preventDefault();
    if (!event.repeat) void send();
  }

  return (
    <div className={styles.bar}>
      {replyWidget}
      <div className={styles.field}>
        <textarea
          ref={field}
          rows={1}
          dir={isBlank ? undefined : 'auto'}
          placeholder={hint}
          aria-label={hint}
          onInput={({ currentTarget }) => {
            text$.value = currentTarget.value;
          }}
          onKeyDown={onKeyDown}
          onFocus={onFocusGained}
        />
        <SendButton onPressed={isBlank ? undefined : () => void send()} />
      </div>
    </div>
  );
}
