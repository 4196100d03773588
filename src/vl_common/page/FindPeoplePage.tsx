import { useState } from 'react';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { ColorToken } from '../../vl_theme/ColorToken.ts';
import { KnButton } from '../component/button/KnButton.tsx';
import { KnTextField } from '../component/input/KnTextField.tsx';
import { LoseFocusWrap } from '../component/input/LoseFocusWrap.tsx';
import { KnIcon } from '../component/KnIcon.tsx';
import { KnText } from '../component/KnText.tsx';
import { KnAppBar } from '../component/page/KnAppBar.tsx';
import { KnScaffold } from '../component/page/KnScaffold.tsx';
import { InviteLink } from '../scheme/InviteLink.ts';
import { ScanUtils } from '../scheme/ScanUtils.ts';
import { explainFailure } from '../utils/explainFailure.ts';
import { useNotifier } from '../utils/useNotifier.ts';
import { useText } from '../utils/useText.ts';
import { useApp, type VLApp } from '../VLApp.ts';
import styles from './FindPeoplePage.module.css';
import { scanQrCode } from './scanQrCode.tsx';
import { useOneAtATime } from './useOneAtATime.ts';

const texts = {
  circle: {
    title: 'vl_chat.join_circle_title',
    notice: 'vl_chat.find_people_join_circle_notice',
    // Mostly it is the code of an invitation, without its link.
    complaint: 'vl_common.invalid_invite_link_missing_relay',
  },
  friend: {
    title: 'vl_chat.add_friends_to_chat',
    notice: 'vl_chat.find_people_privacy_notice',
    complaint: 'vl_common.user_not_found',
  },
};

/** Takes an invitation or somebody's key, typed or scanned. `wanted` changes only what the page says. */
export function FindPeoplePage({ wanted }: { wanted: keyof typeof texts }) {
  const text = useText();
  const app = useApp();
  const [isBusy, during] = useOneAtATime();
  const [input$] = useState(() => new ValueNotifier(''));
  const [error, setError] = useState('');
  const input = useNotifier(input$).trim();
  const { title, notice } = texts[wanted];

  async function follow(typed: string) {
    const { webOrigin } = app.client.needs.operator;
    const words = InviteLink.findIn(typed, webOrigin);
    const isInvitation = InviteLink.isOne(words, webOrigin);
    const complaint = text(
      isInvitation ? 'vl_common.failed_to_process_invite_link' : texts[wanted].complaint,
    );
    try {
      const isUnderstood = await new ScanUtils(app, setError).analysis(words);
      if (!isUnderstood) setError(complaint);
    } catch (failure) {
      setError(explainFailure(failure, text, complaint));
    }
  }

  const findAndAdd = () => during(async () => input && follow(input));
  const scan = () =>
    during(async () => {
      const code = await scanQrCode(app);
      if (code) await follow(code);
    });

  return (
    <LoseFocusWrap>
      <KnScaffold
        appBar={
          <KnAppBar
            title={text(title)}
            actions={
              <KnButton.text onTap={input && !isBusy ? findAndAdd : undefined}>
                {text('vl_chat.next')}
              </KnButton.text>
            }
          />
        }
      >
        <div className={styles.content}>
          <KnTextField
            text$={input$}
            placeholder={text('vl_chat.enter_circle_invite_link')}
            maxLines={4}
            textInputAction="go"
            error={error}
            onChanged={() => setError('')}
            onSubmitted={findAndAdd}
          />
          <KnText.bodySmall colorToken={ColorToken.onSurfaceVariant}>
            {text(notice)}
          </KnText.bodySmall>
          <button type="button" data-acts className={styles.scan} onClick={scan}>
            <KnIcon icon="qr_code_scanner" />
            <KnText.titleMedium>{text('vl_common.scan_qr_code')}</KnText.titleMedium>
          </button>
        </div>
      </KnScaffold>
    </LoseFocusWrap>
  );
}

/** Loads the texts of `vl_chat` first, which the page uses: no chat may have been opened yet. */
export async function openFindPeoplePage(
  { localized, navigator }: VLApp,
  wanted: keyof typeof texts,
): Promise<void> {
  await localized.registerLocale('vl_chat');
  await navigator.pushPage(<FindPeoplePage wanted={wanted} />);
}
