import { type ComponentType, useEffect, useState } from 'react';
import { useNotifier } from '../vl_common/utils/useNotifier.ts';
import { useApp } from '../vl_common/VLApp.ts';
import { LoginPage } from '../vl_login/LoginPage.tsx';
import styles from './HomePage.module.css';
import { LaunchFailure } from './LaunchFailure.tsx';
import { Launching } from './Launching.tsx';
import { usePostponedTap } from './usePostponedTap.ts';

interface HomePageProps {
  /** The screen for people who are signed in, once it is loaded. */
  home: Promise<ComponentType>;
  /** Resolves when it is known who is signed in. Fails with what is in the way. */
  launch: Promise<unknown>;
}

/** The first page: the chats for people who are signed in, and otherwise the login. */
export function HomePage({ home, launch }: HomePageProps) {
  const { client, navigator } = useApp();
  const { login } = client;
  const { account, circle } = useNotifier(login.state);
  const lastChats = useNotifier(client.lastChats.shown);
  const postponeTap = usePostponedTap(lastChats !== undefined);
  const [Home, setHome] = useState<ComponentType>();
  const [isLaunching, setLaunching] = useState(login.remembersAccount);
  const [failure, setFailure] = useState<Error>();

  useEffect(() => {
    home.then((Loaded) => setHome(() => Loaded)).catch(console.error); // `launch` fails with it
    const fail = (reason: Error) => {
      setFailure(reason);
      // If the stored key is wrong, the last chats were shown for a moment, and one of them may be open.
      return navigator.popToRoot();
    };
    launch.catch(fail).finally(() => setLaunching(false));
  }, [home, launch, navigator]);

  if (failure) return <LaunchFailure failure={failure} onLogin={() => setFailure(undefined)} />;
  const isSomebody = account !== undefined || lastChats !== undefined;
  if ((isLaunching && !circle && !lastChats) || (isSomebody && !Home)) return <Launching />;
  return (
    <div
      key={isSomebody ? 'home' : 'login'}
      className={styles.appearing}
      onClickCapture={postponeTap}
    >
      {isSomebody && Home ? <Home /> : <LoginPage isReady={home} />}
    </div>
  );
}
