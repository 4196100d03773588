import { KnIcon } from '../../vl_common/component/KnIcon.tsx';
import type { Overlays } from '../../vl_common/component/overlay/Overlays.ts';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { CommonToast } from '../../vl_common/widgets/CommonToast.ts';
import styles from './CodeBlock.module.css';

/** Code in a message. A tap copies it. */
export function CodeBlock({ codeText, overlays }: { codeText: string; overlays: Overlays }) {
  const text = useText();

  async function copy() {
    await navigator.clipboard.writeText(codeText);
    CommonToast.show(overlays, text('vl_common.copied_to_clipboard'));
  }

  return (
    <button
      type="button"
      className={styles.code}
      dir="ltr"
      onClick={(event) => {
        event.stopPropagation();
        void copy();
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
