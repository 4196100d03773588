import type { Reaction } from '../models/UIMessage.ts';
import styles from './Reactions.module.css';

/** What other apps send for a plain like and its contrary. */
const signs = new Map([
  ['+', '❤️'],
  ['-', '👎'],
]);
const LONGEST = 32;

export function Reactions({ reactions }: { reactions: readonly Reaction[] }) {
  return (
    <div className={styles.reactions}>
      {reactions.map(({ content, authors }) => (
        <span key={content} className={styles.reaction}>
          <span className={styles.sign}>{signs.get(content) ?? content.slice(0, LONGEST)}</span>
          {authors.length > 1 && authors.length}
        </span>
      ))}
    </div>
  );
}
