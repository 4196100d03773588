import { type KeyboardEvent, type ReactNode, type Ref, useImperativeHandle, useRef } from 'react';
import type { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { KnButton } from '../../vl_common/component/button/KnButton.tsx';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import styles from './Input.module.css';

export interface InputState {
  focus(): void;
  blur(): void;
}

interface InputProps {
  text: ValueNotifier<string>;
  onSendPressed: (text: string) => Promise<boolean>;
  onFocusGained?: () => void;
  replyWidget?: ReactNode;
  ref?: Ref<InputState>;
}

export function Input({ text, onSendPressed, onFocusGained, replyWidget, ref }: InputProps) {
  const localized = useText();
  const value = useNotifier(text);
  const field = useRef<HTMLTextAreaElement>(null);
  const isEmpty = !value.trim();

  useImperativeHandle(ref, () => ({
    focus: () => field.current?.focus(),
    blur: () => field.current?.blur(),
  }));

  async function send() {
    if (isEmpty) return;
    text.value = '';
    if (await onSendPressed(value)) return;
    text.value = text.value ? `${value}\n${text.value}` : value;
  }

  function onKeyDown(event: KeyboardEvent) {
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
    event.preventDefault();
    void send();
  }

  const hint = localized('vl_chat_ui.chat_input_hint_text');
  return (
    <div className={styles.bar}>
      {replyWidget}
      <div className={styles.field}>
        <textarea
          ref={field}
          rows={1}
          dir={isEmpty ? undefined : 'auto'}
          value={value}
          placeholder={hint}
          aria-label={hint}
          enterKeyHint="send"
          onChange={(event) => {
            text.value = event.target.value;
          }}
          onKeyDown={onKeyDown}
          onFocus={onFocusGained}
        />
        {!isEmpty && (
          // The field keeps the focus: the keyboard stays open.
          <span onPointerDown={(event) => event.preventDefault()}>
            <KnButton.icon icon="chat_send" label={localized('vl_chat.send')} onTap={send} />
          </span>
        )}
      </div>
    </div>
  );
}
