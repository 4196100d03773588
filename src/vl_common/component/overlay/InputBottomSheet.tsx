import { type ReactNode, useRef, useState } from 'react';
import { ValueNotifier } from '../../../platform/ValueNotifier.ts';
import { Adapt } from '../../utils/Adapt.ts';
import { explainFailure } from '../../utils/explainFailure.ts';
import { useText } from '../../utils/useText.ts';
import { KnButton } from '../button/KnButton.tsx';
import { KnTextField } from '../input/KnTextField.tsx';
import { KnProgressIndicator } from '../KnProgressIndicator.tsx';
import { BottomSheet } from './BottomSheet.tsx';
import styles from './InputBottomSheet.module.css';
import type { Close } from './Overlays.ts';

export interface InputOptions {
  title: string;
  /** What the field asks for. */
  label: string;
  /** Gets the text without blanks around it. The sheet stays open until this returns true, or people close it. */
  onConfirm: (text: string, isClosed: AbortSignal) => Promise<boolean>;
  description?: ReactNode;
  initialValue?: string;
  /** In characters. */
  maxLength?: number;
  confirmText?: string;
  belowInput?: (text$: ValueNotifier<string>) => ReactNode;
}

interface InputBottomSheetProps extends Omit<InputOptions, 'onConfirm'> {
  onConfirm: (text: string) => Promise<boolean>;
  close: Close<string>;
}

export function InputBottomSheet(props: InputBottomSheetProps) {
  const { title, label, onConfirm, description, confirmText, belowInput, close } = props;
  const text = useText();
  const [text$] = useState(() => new ValueNotifier(props.initialValue ?? ''));
  const [isLoading, setLoading] = useState(false);
  const [error, setError] = useState('');
  const field = useRef<HTMLInputElement>(null);

  async function confirm() {
    const input = text$.value.trim();
    if (!input) return setError(text('vl_common.input_cannot_be_empty'));
    setError('');
    setLoading(true);
    try {
      if (await onConfirm(input)) return close(input);
      setError(text('vl_common.something_failed'));
    } catch (thrown) {
      setError(explainFailure(thrown, text));
    }
    setLoading(false);
  }

  return (
    <BottomSheet label={title} initialFocus={field} className={styles.sheet}>
      <header className={styles.header}>
        <h2 className={styles.title}>{title}</h2>
        <KnButton.icon icon="close" label={text('vl_common.close')} onTap={() => close()} />
      </header>
      <div className={styles.content}>
        {description}
        <KnTextField
          ref={field}
          text$={text$}
          placeholder={label}
          proposal={props.initialValue}
          maxLength={props.maxLength}
          enabled={!isLoading}
          error={error}
          textInputAction="done"
          onChanged={() => setError('')}
          onSubmitted={confirm}
        />
        {belowInput?.(text$)}
        <KnButton.filled
          expanded
          height={Adapt.px(48)}
          padding="0"
          onTap={isLoading ? undefined : confirm}
        >
          {isLoading ? (
            <KnProgressIndicator.circular size="20px" />
          ) : (
            (confirmText ?? text('vl_common.confirm'))
          )}
        </KnButton.filled>
      </div>
    </BottomSheet>
  );
}
