import type { Reaction } from '../models/UIMessage.ts';
import styles from './Reactions.module.css';

/** What other apps send for a plain like and its contrary. */
const signs = new Map([
  ['+', '❤️'],
  ['-', '👎'],
]);
const LONGEST = 32;
/** How many different signs a message shows: in a large group there could be hundreds. */
const MOST = 6;

export function Reactions({ reactions }: { reactions: readonly Reaction[] }) {
  const others = reactions.length - MOST;
  return (
    <div className={styles.reactions}>
      {reactions.slice(0, MOST).map(({ content, authors }) => (
        <span key={content} className={styles.reaction}>
          <span className={styles.sign}>{signs.get(content) ?? content.slice(0, LONGEST)}</span>
          {authors.length > 1 && authors.length}
        </span>
      ))}
      {others > 0 && <span className={styles.reaction}>+{others}</span>}
    </div>
  );
}
