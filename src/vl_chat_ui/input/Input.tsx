import {
  type ClipboardEvent,
  type KeyboardEvent,
  lazy,
  type MouseEvent,
  memo,
  type ReactNode,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useSyncExternalStore,
} from 'react';
import type { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { fitToText } from '../../vl_common/component/input/fitToText.ts';
import { isComposing } from '../../vl_common/component/input/isComposing.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { directionOf } from './directionOf.ts';
import styles from './Input.module.css';
import type { InputMoreItem } from './InputMoreItem.ts';
import { InputMorePage } from './InputMorePage.tsx';
import { InputVoicePage } from './InputVoicePage.tsx';
import { MoreButton } from './MoreButton.tsx';
import { SendButton } from './SendButton.tsx';
import type { TextField } from './TextField.ts';
import { VoiceButton } from './VoiceButton.tsx';
import type { VoiceRecorder } from './VoiceRecorder.ts';

/** Is loaded only where it is used: conversations have the plain field. */
const StyledField = lazy(async () => {
  const { StyledField } = await import('./StyledField.tsx');
  return { default: StyledField };
});

/** What stands below the field. */
export type InputType = 'default' | 'more' | 'voice';

interface InputProps {
  field: RefObject<TextField | null>;
  /** Whether bold and other styles show while people type. */
  isStyled?: boolean;
  text$: ValueNotifier<string>;
  onSendPressed: (text: string) => Promise<boolean>;
  /** Is called when a tap on the field begins to write. */
  onFocusGained?: () => void;
  replyWidget?: ReactNode;
  inputType$: ValueNotifier<InputType>;
  /** Without entries there is no "+". */
  inputMoreItems?: readonly InputMoreItem[] | undefined;
  /** Without a recorder there is no microphone button. */
  voiceRecorder?: VoiceRecorder | undefined;
  /** Gets a picture that people have pasted, or chosen on a keyboard that offers pictures. */
  onContentInserted?: ((picture: File) => void) | undefined;
}

/** The bar to write in. React does not draw it with every key, which would be slow with a long text. */
export const Input = memo(function Input(props: InputProps) {
  const { field, isStyled, text$, onSendPressed, onFocusGained, replyWidget } = props;
  const { inputType$, inputMoreItems = [], onContentInserted, voiceRecorder } = props;
  const inputType = useNotifier(inputType$);
  const hint = useText()('vl_chat_ui.chat_input_hint_text');
  const isBlank = useSyncExternalStore(text$.subscribe, () => !text$.value.trim());
  const direction = useSyncExternalStore(text$.subscribe, () => directionOf(text$.value));

  useEffect(() => {
    if (inputType !== 'default') field.current?.blur(); // the keyboard makes room
  }, [field, inputType]);

  useEffect(() => {
    if (!voiceRecorder) return;
    /** Shows a voice that waits, unless people are writing. */
    const showKept = () => {
      const isWriting = document.activeElement === field.current || text$.value.trim();
      if (voiceRecorder.state.value.step === 'kept' && !isWriting) inputType$.value = 'voice';
    };
    showKept();
    const stops = [
      voiceRecorder.state.subscribe(showKept),
      inputType$.subscribe(() => {
        if (inputType$.value !== 'voice') voiceRecorder.interrupt();
      }),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, [field, inputType$, text$, voiceRecorder]);

  useLayoutEffect(() => {
    const show = () => {
      if (field.current && field.current.value !== text$.value) field.current.value = text$.value;
      if (field.current instanceof HTMLTextAreaElement) fitToText(field.current);
    };
    show();
    return text$.subscribe(show);
  }, [field, text$]);

  /** Empties the field at once, so that a second tap finds nothing to send. */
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

  function sendByButton({ isKey }: { isKey: boolean }) {
    if (isKey) field.current?.focus(); // the button goes with the text
    void send();
  }

  function onKeyDown(event: KeyboardEvent) {
    // On the keyboards of phones, where `code` is empty, Enter begins a new line.
    if (event.code !== 'Enter' || event.shiftKey || isComposing(event)) return;
    event.preventDefault();
    if (!event.repeat) void send();
  }

  /** Takes pasted pictures, but not those that office programs add to a copied text. */
  function onPaste(event: ClipboardEvent) {
    const { files, types } = event.clipboardData;
    const picture = [...files].find(({ type }) => type.startsWith('image/'));
    if (!picture || !onContentInserted || types.includes('text/plain')) return;
    event.preventDefault();
    onContentInserted(picture);
  }

  /** The focus also comes back from menus and dialogs, whose people go on reading where they are. */
  function onMouseDown({ currentTarget }: MouseEvent) {
    if (document.activeElement !== currentTarget) onFocusGained?.();
  }

  const common = {
    dir: direction,
    placeholder: hint,
    'aria-label': hint,
    onKeyDown,
    onPaste,
    onMouseDown,
    onFocus() {
      inputType$.value = 'default';
    },
  };
  const onTyped = (text: string) => {
    text$.value = text;
  };
  return (
    <div className={styles.bar}>
      {replyWidget}
      <div className={styles.row}>
        {inputMoreItems.length > 0 && <MoreButton items={inputMoreItems} />}
        <div className={styles.field}>
          {isStyled ? (
            <StyledField ref={field} onTyped={onTyped} {...common} />
          ) : (
            <textarea
              ref={(element) => {
                field.current = element;
              }}
              rows={1}
              onInput={({ currentTarget }) => onTyped(currentTarget.value)}
              {...common}
            />
          )}
          {isBlank && voiceRecorder ? (
            <VoiceButton recorder={voiceRecorder} inputType$={inputType$} />
          ) : (
            <SendButton onPressed={isBlank ? undefined : sendByButton} />
          )}
        </div>
      </div>
      <div className={styles.panel} data-open={inputType !== 'default' || undefined}>
        {inputType === 'more' && <InputMorePage moreItems={inputMoreItems} />}
        {inputType === 'voice' && voiceRecorder && <InputVoicePage recorder={voiceRecorder} />}
      </div>
    </div>
  );
});
