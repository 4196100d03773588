import { useState } from 'react';
import { KnButton } from '../component/button/KnButton.tsx';
import { AccountHelperEx } from '../login/account/AccountHelperEx.ts';
import { useOneAtATime } from '../page/useOneAtATime.ts';
import { useText } from '../utils/useText.ts';
import { useApp } from '../VLApp.ts';
import styles from './KeyAdvice.module.css';

interface KeyAdviceProps {
  withKey: string;
  /** For people whose key is with an app or a remote signer. */
  withSigner: string;
}

/**
 * What a dialog says to people who could lose their account, with a button that copies their key. A copied key is not
 * safe yet: the next copy replaces it, and other apps may read it. So the text also says what to do with it.
 */
export function KeyAdvice({ withKey, withSigner }: KeyAdviceProps) {
  const text = useText();
  const { account } = useApp().client.login.state.value;
  const [, during] = useOneAtATime();
  const [isCopied, setCopied] = useState(false);
  const key = account && AccountHelperEx.getEncodedPrivkey(account);
  if (!key) return <p className={styles.advice}>{withSigner}</p>;

  async function copy(privateKey: string) {
    await navigator.clipboard.writeText(privateKey);
    setCopied(true);
  }

  return (
    <>
      <p className={styles.advice}>{withKey}</p>
      <KnButton.tonal expanded onTap={() => during(() => copy(key))}>
        {text(isCopied ? 'vl_common.copied_to_clipboard' : 'vl_common.copy_key')}
      </KnButton.tonal>
      <p role="status" className={styles.afterwards}>
        {isCopied && text('vl_common.key_copied_hint')}
      </p>
    </>
  );
}
