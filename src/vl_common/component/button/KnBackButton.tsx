import { useContext } from 'react';
import { useText } from '../../utils/useText.ts';
import { ClosePageContext } from '../page/ClosePageContext.ts';
import styles from './KnBackButton.module.css';
import { KnIconButton } from './KnIconButton.tsx';

/** Leaves the page it stands on. */
export function KnBackButton() {
  const text = useText();
  const closePage = useContext(ClosePageContext);
  return (
    <span className={styles.mirrored}>
      <KnIconButton
        icon="arrow_back"
        label={text('vl_common.back')}
        onTap={closePage && (() => closePage())}
      />
    </span>
  );
}
