import type { ValueNotifier } from '../platform/ValueNotifier.ts';
import { KnText } from '../vl_common/component/KnText.tsx';
import { KnTextHighlight } from '../vl_common/component/KnTextHighlight.tsx';
import { askForCircle } from '../vl_common/scheme/askForCircle.tsx';
import { CircleJoinUtils } from '../vl_common/scheme/CircleJoinUtils.tsx';
import { InviteLink } from '../vl_common/scheme/InviteLink.ts';
import { listNames } from '../vl_common/utils/listNames.ts';
import { mentionUnsent } from '../vl_common/utils/mentionUnsent.ts';
import { useText } from '../vl_common/utils/useText.ts';
import type { VLApp } from '../vl_common/VLApp.ts';
import { ColorToken } from '../vl_theme/ColorToken.ts';

/** Asks for a relay and joins its circle. What is wrong with the address stands below it, so that it can be mended. */
export async function joinCustomRelay(app: VLApp): Promise<void> {
  const { client, localized, navigator } = app;
  const { text } = localized;
  const { presetRelays, webOrigin } = client.needs.operator;
  const suggestions = Object.keys(presetRelays).slice(0, 2);
  const joining = new CircleJoinUtils(app);
  const address = await askForCircle(app, {
    title: text('vl_login.add_relay_title'),
    label: text('vl_login.relay_url_placeholder'),
    initialValue: suggestions[0],
    confirmText: text('vl_login.join'),
    request: await mentionUnsent(app, text('vl_login.add_relay_description')),
    question: text('vl_login.what_is_relay'),
    belowInput: (text$) => suggestions.length > 0 && <Hint relays={suggestions} text$={text$} />,
    async onConfirm(input, signal) {
      await joining.processJoinCircle(input, { supportInvite: true, signal });
      return true;
    },
  });
  const isJoined = address && !InviteLink.isOne(address, webOrigin);
  if (isJoined) await navigator.popToRoot();
}

function Hint({ relays, text$ }: { relays: string[]; text$: ValueNotifier<string> }) {
  const text = useText();
  const take = (name: string) => {
    text$.value = name;
  };
  return (
    <KnText.bodySmall colorToken={ColorToken.onSurfaceVariant}>
      <KnTextHighlight
        text={text('vl_login.circle_url_hint', { relays: listNames(relays, text) })}
        rules={relays.map((pattern) => ({ pattern, onTap: take }))}
      />
    </KnText.bodySmall>
  );
}
