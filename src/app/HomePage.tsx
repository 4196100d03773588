import { useEffect, useState } from 'react';
import { KnScaffold } from '../vl_common/component/page/KnScaffold.tsx';
import { useNotifier } from '../vl_common/utils/useNotifier.ts';
import { useApp } from '../vl_common/utils/VLApp.ts';
import { HomeScaffold } from '../vl_home/HomeScaffold.tsx';
import { LoginPage } from '../vl_login/LoginPage.tsx';
import styles from './HomePage.module.css';
import { LaunchFailure } from './LaunchFailure.tsx';

/** The first page: empty until it is known who is signed in, then theirs or everybody's. */
export function HomePage({ launch }: { launch: Promise<unknown> }) {
  const { account } = useNotifier(useApp().client.login.state);
  const [isLaunched, setLaunched] = useState(false);
  const [failure, setFailure] = useState<Error>();

  useEffect(() => {
    launch.catch(setFailure).finally(() => setLaunched(true));
  }, [launch]);

  if (!isLaunched) return <KnScaffold>{null}</KnScaffold>;
  if (failure) return <LaunchFailure failure={failure} onLogin={() => setFailure(undefined)} />;
  return (
    <div key={account ? 'home' : 'login'} className={styles.appearing}>
      {account ? <HomeScaffold /> : <LoginPage />}
    </div>
  );
}
