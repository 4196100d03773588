import {
  type KeyboardEvent,
  memo,
  type ReactNode,
  type RefObject,
  useLayoutEffect,
  useRef,
  useSyncExternalStore,
} from 'react';
import type { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { isComposing } from '../../vl_common/component/input/isComposing.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { directionOf } from './directionOf.ts';
import styles from './Input.module.css';
import { SendButton } from './SendButton.tsx';

interface InputProps {
  field: RefObject<HTMLTextAreaElement | null>;
  text$: ValueNotifier<string>;
  onSendPressed: (text: string) => Promise<boolean>;
  onFocusGained?: () => void;
  replyWidget?: ReactNode;
}

/** React has no part in typing: a long text would cost it too much with every key. */
export const Input = memo(function Input(props: InputProps) {
  const { field, text$, onSendPressed, onFocusGained, replyWidget } = props;
  const hint = useText()('vl_chat_ui.chat_input_hint_text');
  const isBlank = useSyncExternalStore(text$.subscribe, () => !text$.value.trim());
  const direction = useSyncExternalStore(text$.subscribe, () => directionOf(text$.value));

  const wasLeftWithFocus = useRef(false);

  useLayoutEffect(() => {
    const show = () => {
      if (field.current && field.current.value !== text$.value) field.current.value = text$.value;
    };
    show();
    return text$.subscribe(show);
  }, [field, text$]);

  /** The text leaves the field at once, so that a second tap finds nothing to send. */
  async function send() {
    const { value: text } = text$;
    if (!text.trim()) return;
    text$.value = '';
    const isAccepted = await onSendPressed(text).catch((error: unknown) => {
      console.error('The text was not sent:', error);
      return false;
    });
    if (!isAccepted) text$.value = text$.value ? `${text}\n${text$.value}` : text;
  }

  function onKeyDown(event: KeyboardEvent) {
    // The keyboards of phones name no `code`: there Enter begins a new line.
    if (event.code !== 'Enter' || event.shiftKey || isComposing(event)) return;
    event.preventDefault();
    if (!event.repeat) void send();
  }

  /** The browser also tells of a focus that the field had all the time, when people come back from another app. */
  function onFocus() {
    if (!wasLeftWithFocus.current) onFocusGained?.();
    wasLeftWithFocus.current = false;
  }

  return (
    <div className={styles.bar}>
      {replyWidget}
      <div className={styles.field}>
        <textarea
          ref={field}
          rows={1}
          dir={direction}
          placeholder={hint}
          aria-label={hint}
          onInput={({ currentTarget }) => {
            text$.value = currentTarget.value;
          }}
          onKeyDown={onKeyDown}
          onFocus={onFocus}
          onBlur={({ currentTarget }) => {
            wasLeftWithFocus.current = document.activeElement === currentTarget;
          }}
        />
        <SendButton onPressed={isBlank ? undefined : () => void send()} />
      </div>
    </div>
  );
});
