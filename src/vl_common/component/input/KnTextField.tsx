import {
  type ChangeEvent,
  type FocusEvent,
  type KeyboardEvent,
  type Ref,
  useId,
  useLayoutEffect,
} from 'react';
import type { ValueNotifier } from '../../../platform/ValueNotifier.ts';
import { useNotifier } from '../../utils/useNotifier.ts';
import { fitToText } from './fitToText.ts';
import { isComposing } from './isComposing.ts';
import styles from './KnTextField.module.css';

interface KnTextFieldProps {
  text$: ValueNotifier<string>;
  /** Says what belongs here. It moves to the field's edge while there is a text. */
  placeholder: string;
  /** While this is false nobody can write, but the field keeps the focus, and the phone its keyboard. */
  enabled?: boolean;
  /** In characters. The field takes no more. */
  maxLength?: number;
  /** With `Infinity` the field grows with its text. */
  maxLines?: number;
  onChanged?: (text: string) => void;
  onSubmitted?: (text: string) => void;
  /** Is called when the field has lost the focus. */
  onLeft?: () => void;
  /** A text of ours that typing replaces, as long as nobody has changed it. */
  proposal?: string;
  /** What the keyboard's action key says. */
  textInputAction?: 'done' | 'go' | 'next' | 'search' | 'send';
  /** For a private key or a password: no suggestions, no correction, no spell check. */
  isSecret?: boolean;
  /** For a web address: the keyboard has what is in one. */
  isAddress?: boolean;
  /** What is wrong with the text, shown below it. */
  error?: string;
  ref?: Ref<HTMLElement>;
}

const SECRET = {
  autoComplete: 'off',
  autoCapitalize: 'none',
  autoCorrect: 'off',
  spellCheck: false,
} as const;
const ADDRESS = { ...SECRET, inputMode: 'url' } as const;

export function KnTextField(props: KnTextFieldProps) {
  const { text$, placeholder, enabled = true, maxLines = 1, onChanged, onSubmitted } = props;
  const { maxLength, onLeft, proposal, textInputAction, isSecret, isAddress, error, ref } = props;
  const text = useNotifier(text$);
  const id = useId();
  const isOneLine = maxLines === 1;

  useLayoutEffect(() => {
    const field = document.getElementById(id);
    if (field instanceof HTMLTextAreaElement) fitToText(field);
  }, [id, text]);

  function onKeyDown(event: KeyboardEvent) {
    if (event.key !== 'Enter' || isComposing(event)) return;
    if (!isOneLine && (!textInputAction || event.shiftKey)) return;
    event.preventDefault();
    if (enabled) onSubmitted?.(text);
  }

  const field = {
    id,
    className: styles.input,
    value: text,
    placeholder: ' ', // the style sheet knows by it whether the field is empty
    readOnly: !enabled,
    maxLength,
    dir: text ? 'auto' : undefined,
    enterKeyHint: textInputAction,
    'aria-invalid': Boolean(error),
    'aria-describedby': error && `${id}-error`,
    ...(isSecret && SECRET),
    ...(isAddress && ADDRESS),
    onChange({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) {
      text$.value = target.value;
      onChanged?.(target.value);
    },
    onFocus({ target }: FocusEvent<HTMLInputElement | HTMLTextAreaElement>) {
      if (text && text === proposal) target.select();
    },
    onBlur: onLeft,
    onKeyDown,
  };
  const growth = Number.isFinite(maxLines) ? `calc(${maxLines} * 1.5rem + 32px)` : undefined;

  return (
    <div>
      <div className={styles.field}>
        {isOneLine ? (
          <input type="text" ref={ref as Ref<HTMLInputElement>} {...field} />
        ) : (
          <textarea
            rows={1}
            ref={ref as Ref<HTMLTextAreaElement>}
            style={{ maxHeight: growth }}
            {...field}
          />
        )}
        <label htmlFor={id} className={styles.label}>
          {placeholder}
        </label>
        <fieldset className={styles.outline} aria-hidden>
          <legend>{placeholder}</legend>
        </fieldset>
      </div>
      {error && (
        <p id={`${id}-error`} role="alert" className={styles.error}>
          {error}
        </p>
      )}
    </div>
  );
}
