import { type KnHighlightRule, splitAtHighlights } from './highlights.ts';
import styles from './KnTextHighlight.module.css';

interface KnTextHighlightProps {
  text: string;
  rules: KnHighlightRule[];
}

/** Words that can be tapped, inside a `KnText`. */
export function KnTextHighlight({ text, rules }: KnTextHighlightProps) {
  return splitAtHighlights(text, rules).map(({ text: words, start, onTap }) =>
    onTap ? (
      <button key={start} type="button" className={styles.link} onClick={() => onTap(words)}>
        {words}
      </button>
    ) : (
      words
    ),
  );
}
