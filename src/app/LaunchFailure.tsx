import { useEffect, useState } from 'react';
import { isHidden, whenSeenAgain } from '../platform/whenHidden.ts';
import { FilledButton, TextButton } from '../vl_common/component/button/PushButton.tsx';
import { KnText } from '../vl_common/component/KnText.tsx';
import { KnScaffold } from '../vl_common/component/page/KnScaffold.tsx';
import { explainFailure } from '../vl_common/utils/explainFailure.ts';
import { useText } from '../vl_common/utils/useText.ts';
import { ColorToken } from '../vl_theme/ColorToken.ts';
import { goOnHere } from './giveWay.ts';
import styles from './LaunchFailure.module.css';
import { areDatabasesFree } from './workers/databasesLock.ts';

interface LaunchFailureProps {
  failure: Error;
  onLogin: () => void;
}

/** Failures after which a login would fail, too. */
const FOR_EVERYBODY = ['InUseError', 'OldBrowserError', 'PrivateWindowError'];

/** In milliseconds: how often a tab that people look at asks whether the other one is closed. */
const PAUSE = 1000;

/** What is in the way of the app, or of the account that is on this device. */
export function LaunchFailure({ failure, onLogin }: LaunchFailureProps) {
  const text = useText();
  const [reason] = useState(() => explainFailure(failure, text));
  const isInOtherTab = failure.name === 'InUseError';
  useEffect(() => {
    if (!isInOtherTab) return;
    const goOn = async () => {
      if (!isHidden() && (await areDatabasesFree())) location.reload();
    };
    const timer = setInterval(() => void goOn().catch(console.error), PAUSE);
    const stop = whenSeenAgain(() => void goOnHere().catch(console.error));
    return () => {
      clearInterval(timer);
      stop();
    };
  }, [isInOtherTab]);
  const canLogIn = !FOR_EVERYBODY.includes(failure.name);
  return (
    <KnScaffold>
      <div role="alert" className={styles.content}>
        <KnText.bodyMedium textAlign="center" colorToken={ColorToken.onSurfaceVariant}>
          {reason}
        </KnText.bodyMedium>
        <FilledButton onTap={() => location.reload()}>{text('vl_common.try_again')}</FilledButton>
        {canLogIn && <TextButton onTap={onLogin}>{text('vl_login.login_button')}</TextButton>}
      </div>
    </KnScaffold>
  );
}
