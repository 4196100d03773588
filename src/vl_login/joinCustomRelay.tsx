import type { ValueNotifier } from '../platform/ValueNotifier.ts';
import { KnText } from '../vl_common/component/KnText.tsx';
import { KnTextHighlight } from '../vl_common/component/KnTextHighlight.tsx';
import { KnDialog } from '../vl_common/component/overlay/KnDialog.tsx';
import { CircleJoinUtils } from '../vl_common/login/CircleJoinUtils.tsx';
import { CircleIntroductionPage } from '../vl_common/page/CircleIntroductionPage.tsx';
import { InviteLink } from '../vl_common/scheme/InviteLink.ts';
import { useText } from '../vl_common/utils/useText.ts';
import type { VLApp } from '../vl_common/utils/VLApp.ts';
import { ColorToken } from '../vl_theme/ColorToken.ts';

const SUGGESTIONS = ['varlo', 'damus'];

/** Asks for a relay and joins its circle. What is wrong with the address stands below it, so that it can be mended. */
export async function joinCustomRelay(app: VLApp): Promise<void> {
  const { client, localized, navigator, overlays } = app;
  const { text } = localized;
  const joining = new CircleJoinUtils(app);
  let wantsToKnow = false;

  const explain = () => {
    wantsToKnow = true;
    overlays.closeTop(); // it lies above the page that explains
  };
  const address = await KnDialog.showInputDialog(overlays, {
    title: text('vl_login.add_relay_title'),
    label: text('vl_login.relay_url_placeholder'),
    initialValue: 'damus',
    confirmText: text('vl_login.join'),
    description: <Description onQuestion={explain} />,
    belowInput: (text$) => <Hint text$={text$} />,
    async onConfirm(input) {
      await joining.processJoinCircle(input, { supportInvite: true });
      return true;
    },
  });

  if (wantsToKnow) {
    await navigator.pushPage(<CircleIntroductionPage />, 'present');
    return joinCustomRelay(app);
  }
  const isJoined = address && !InviteLink.isOne(address, client.needs.operator.webOrigin);
  if (isJoined) await navigator.popToRoot();
}

function Description({ onQuestion }: { onQuestion: () => void }) {
  const text = useText();
  const question = text('vl_login.what_is_relay');
  return (
    <KnText.bodyMedium colorToken={ColorToken.onSurfaceVariant}>
      <KnTextHighlight
        text={`${text('vl_login.add_relay_description')} ${question}`}
        rules={[{ pattern: question, onTap: onQuestion }]}
      />
    </KnText.bodyMedium>
  );
}

function Hint({ text$ }: { text$: ValueNotifier<string> }) {
  const text = useText();
  const take = (name: string) => {
    text$.value = name;
  };
  return (
    <KnText.bodySmall colorToken={ColorToken.onSurfaceVariant}>
      <KnTextHighlight
        text={text('vl_login.circle_url_hint')}
        rules={SUGGESTIONS.map((pattern) => ({ pattern, onTap: take }))}
      />
    </KnText.bodySmall>
  );
}
