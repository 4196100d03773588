import { KnIcon } from '../../vl_common/component/KnIcon.tsx';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import styles from './CodeBlock.module.css';

/** Code in a message. A tap copies it. */
export function CodeBlock({ codeText, onCopy }: { codeText: string; onCopy: () => void }) {
  const text = useText();

  return (
    <button
      type="button"
      className={styles.code}
      dir="ltr"
      onClick={(event) => {
        event.stopPropagation();
        onCopy();
      }}
    >
      <span className={styles.header}>
        {text('vl_common.copyButtonLabel')}
        <KnIcon icon="icon_copy" size={Adapt.px(12)} color="currentColor" />
      </span>
      <code className={styles.text}>{codeText}</code>
    </button>
  );
}
