import { useEffect, useState } from 'react';
import { Nip19 } from '../nostr/codecs/identifiers/Nip19.ts';
import { ValueNotifier } from '../platform/ValueNotifier.ts';
import { KnTextField } from '../vl_common/component/input/KnTextField.tsx';
import { KnDescription } from '../vl_common/component/KnDescription.tsx';
import { KnText } from '../vl_common/component/KnText.tsx';
import { attemptLogin } from '../vl_common/login/attemptLogin.ts';
import { chatsElsewhere } from '../vl_common/login/chatsElsewhere.ts';
import { useOneAtATime } from '../vl_common/page/useOneAtATime.ts';
import { NIP46StatusNotifier } from '../vl_common/push/NIP46StatusNotifier.ts';
import { useNotifier } from '../vl_common/utils/useNotifier.ts';
import { useText } from '../vl_common/utils/useText.ts';
import { useApp } from '../vl_common/VLApp.ts';
import { enterCircle } from './enterCircle.tsx';
import { NostrIntroductionPage } from './NostrIntroductionPage.tsx';
import styles from './StepPage.module.css';
import { StepPage } from './StepPage.tsx';

const KEY_LENGTH = 63;

/** Logs people in who have an account: with its private key, or with the link to a remote signer. */
export function AccountKeyLoginPage() {
  const text = useText();
  const app = useApp();
  const [isBusy, during] = useOneAtATime();
  const [input$] = useState(() => new ValueNotifier(''));
  const input = useNotifier(input$).trim();
  const login = wayIn(input);
  /** The input when people have last confirmed or left the field: before that, a short one is not called wrong. */
  const [given, setGiven] = useState('');
  useEffect(() => () => app.client.login.giveUpLogin(), [app]);
  const isWrong = input !== '' && !login && (input === given || input.length >= KEY_LENGTH);

  function wayIn(typed: string): (() => Promise<boolean>) | undefined {
    const manager = app.client.login;
    if (typed.startsWith('bunker://')) {
      return async () => {
        const question = text('vl_login.wait_link_service');
        const { overlays, localized } = app;
        const isReady = await NIP46StatusNotifier.remoteSignerTips(overlays, localized, question);
        return isReady && manager.loginWithNostrConnect(typed);
      };
    }
    const privateKey = privateKeyIn(typed);
    return privateKey ? () => manager.loginWithPrivateKey(privateKey) : undefined;
  }

  const submit = () => {
    setGiven(input);
    return during(async () => {
      const { client, navigator } = app;
      const isStillHere = navigator.markPlace();
      if (!login || !(await attemptLogin(client.login, login))) return;
      const hasCircles = client.login.state.value.account?.circles.length;
      if (!hasCircles) chatsElsewhere.note(client);
      if (!isStillHere()) return;
      if (hasCircles) await navigator.popToRoot();
      else await enterCircle(app);
    });
  };

  return (
    <StepPage
      barTitle={text('vl_login.login_button')}
      action={isBusy ? text('vl_common.loading') : text('vl_login.login_button')}
      onAction={login && !isBusy ? submit : undefined}
    >
      <div className={styles.fields}>
        <KnText.headlineSmall>{text('vl_login.enter_account_key_login_hint')}</KnText.headlineSmall>
        <KnTextField
          text$={input$}
          placeholder={text('vl_login.account_key_placeholder')}
          isSecret
          maxLines={Number.POSITIVE_INFINITY}
          enabled={!isBusy}
          textInputAction="done"
          onSubmitted={submit}
          onLeft={() => setGiven(input)}
          error={isWrong ? text(whatIsWrong(input)) : undefined}
        />
        <KnDescription
          text={text('vl_common.two_sentences', {
            first: text('vl_login.enter_nostr_key_or_remote_signer'),
            second: text('vl_login.learn_more'),
          })}
          rules={[
            {
              pattern: text('vl_login.learn_more'),
              onTap: () => void app.navigator.pushPage(<NostrIntroductionPage />, 'present'),
            },
          ]}
        />
      </div>
    </StepPage>
  );
}

/** Returns the name of the text that says what is wrong. */
function whatIsWrong(typed: string): string {
  if (/^nsec/i.test(typed)) return 'vl_login.str_nesc_invalid_hint';
  if (/^(npub|nprofile)1/i.test(typed)) return 'vl_login.key_is_public';
  return 'vl_login.not_a_key';
}

/** Returns the key in hexadecimal, or an empty text if there is none. */
function privateKeyIn(typed: string): string {
  try {
    return typed.length < KEY_LENGTH ? '' : Nip19.decodePrivkey(typed);
  } catch {
    return '';
  }
}
