import { useContext } from 'react';
import { useText } from '../../utils/useText.ts';
import { KnButton } from '../button/KnButton.tsx';
import { ClosePageContext } from './ClosePageContext.ts';
import styles from './CommonAppBar.module.css';

/** A bar with nothing but a button that closes the page. For other modules: nobody here calls it yet. */
export function CommonAppBar() {
  const text = useText();
  const closePage = useContext(ClosePageContext);
  return (
    <header className={styles.bar}>
      <KnButton.icon
        icon="close"
        label={text('vl_common.close')}
        onTap={closePage && (() => closePage())}
      />
    </header>
  );
}
