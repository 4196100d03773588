import { type ChangeEvent, useId } from 'react';
import { KnText } from '../../vl_common/component/KnText.tsx';
import { getFormattedTextSize } from '../../vl_common/utils/Adapt.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import styles from './TextScaleSlider.module.css';

/** In tenths of the size that the device gives all text. */
const SMALLEST = 9;
const LARGEST = 16;
const marks = Array.from({ length: LARGEST - SMALLEST + 1 }, (_, i) => SMALLEST + i);

interface TextScaleSliderProps {
  scale: number;
  onChanged: (scale: number) => void;
}

/** The slider stays where it is while the text in it grows: a finger lies on it. */
export function TextScaleSlider({ scale, onChanged }: TextScaleSliderProps) {
  const text = useText();
  const id = useId();
  const step = Math.min(LARGEST, Math.max(SMALLEST, Math.round(10 * scale)));
  const size = text('vl_common.number', { number: getFormattedTextSize(step / 10) });

  function change({ target }: ChangeEvent<HTMLInputElement>) {
    navigator.vibrate?.(10);
    onChanged(Number(target.value) / 10);
  }

  return (
    <div className={styles.card}>
      <div className={styles.row}>
        <label htmlFor={id}>
          <KnText.bodyLarge>{text('vl_common.text_size')}</KnText.bodyLarge>
        </label>
        <KnText.bodyLarge>{size}</KnText.bodyLarge>
      </div>
      <div className={styles.steps}>
        {marks.map((mark) => (
          <span key={mark} className={styles.mark} />
        ))}
        <input
          id={id}
          type="range"
          className={styles.slider}
          min={SMALLEST}
          max={LARGEST}
          value={step}
          aria-valuetext={size}
          onChange={change}
        />
      </div>
      <div className={styles.letters} aria-hidden>
        <KnText.bodyLarge>A</KnText.bodyLarge>
        <KnText.headlineSmall>A</KnText.headlineSmall>
      </div>
    </div>
  );
}
