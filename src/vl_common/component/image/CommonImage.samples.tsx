import { KnText } from '../KnText.tsx';
import styles from './CommonImage.samples.module.css';
import { CommonImage } from './CommonImage.tsx';
import { type DrawingName, drawings } from './drawings.ts';
import { type IconName, icons } from './images.ts';

export function Samples() {
  return (
    <>
      <Images names={Object.keys(icons) as IconName[]} size="24px" />
      <Images names={Object.keys(drawings) as DrawingName[]} size="72px" />
    </>
  );
}

function Images({ names, size }: { names: (IconName | DrawingName)[]; size: string }) {
  return (
    <div className={styles.images}>
      {names.map((name) => (
        <div key={name} className={styles.image}>
          <CommonImage name={name} size={size} />
          <KnText.bodySmall>{name}</KnText.bodySmall>
        </div>
      ))}
    </div>
  );
}
