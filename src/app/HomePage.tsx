import { type ReactNode, useEffect, useState } from 'react';
import { KnScaffold } from '../vl_common/component/page/KnScaffold.tsx';
import { useNotifier } from '../vl_common/utils/useNotifier.ts';
import { useApp } from '../vl_common/utils/VLApp.ts';
import { HomeScaffold } from '../vl_home/HomeScaffold.tsx';
import { LoginPage } from '../vl_login/LoginPage.tsx';
import styles from './HomePage.module.css';

/** The first page: empty until it is known who is signed in, then theirs or everybody's. */
export function HomePage({ launch }: { launch: Promise<unknown> }) {
  const { client } = useApp();
  const { account } = useNotifier(client.login.state);
  const [isLaunched, setLaunched] = useState(false);

  useEffect(() => {
    void launch.finally(() => setLaunched(true));
  }, [launch]);

  if (!isLaunched) return <KnScaffold>{null}</KnScaffold>;
  return account ? (
    <FadeIn key="home">
      <HomeScaffold />
    </FadeIn>
  ) : (
    <FadeIn key="login">
      <LoginPage />
    </FadeIn>
  );
}

function FadeIn({ children }: { children: ReactNode }) {
  return <div className={styles.fadeIn}>{children}</div>;
}
