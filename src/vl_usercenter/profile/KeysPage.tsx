import { useState } from 'react';
import { isPaidRelay } from '../../chatcore/circle/hosted/isPaidRelay.ts';
import { Nip19 } from '../../nostr/codecs/identifiers/Nip19.ts';
import { KnButton } from '../../vl_common/component/button/KnButton.tsx';
import { KnIcon } from '../../vl_common/component/KnIcon.tsx';
import { KnSectionListView } from '../../vl_common/component/list/KnSectionListView.tsx';
import { KnAppBar } from '../../vl_common/component/page/KnAppBar.tsx';
import { KnScaffold } from '../../vl_common/component/page/KnScaffold.tsx';
import { AccountHelperEx } from '../../vl_common/login/account/AccountHelperEx.ts';
import { copyText } from '../../vl_common/page/copyText.ts';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { useApp } from '../../vl_common/VLApp.ts';
import styles from './profile.module.css';

/** The user's keys, to be kept in a safe place. */
export function KeysPage() {
  const text = useText();
  const app = useApp();
  const { login, needs } = app.client;
  const { account, circle } = login.state.value;
  const [isShown, setShown] = useState(false);
  if (!account) return null;
  const npub = Nip19.encodePubkey(account.pubkey);
  const isHosted = circle && isPaidRelay(circle.relayUrl, needs.operator);
  const whatFor = isHosted
    ? text('vl_usercenter.public_key_description')
    : text('vl_usercenter.public_key_is_not_enough');
  // The private key is empty here when an app or a remote signer holds it.
  const nsec = AccountHelperEx.getEncodedPrivkey(account);
  const row = (title: string, key: string, shown = key) => ({
    kind: 'custom' as const,
    title,
    subtitleWidget: <span className={styles.key}>{shown}</span>,
    trailing: <KnIcon icon="icon_copy" />,
    onTap: () => copyText(app, key),
  });
  return (
    <KnScaffold appBar={<KnAppBar title={text('vl_usercenter.keys')} />}>
      <KnSectionListView
        items={[
          {
            items: [row(text('vl_login.public_key'), npub)],
            ...(circle?.relayUrl && { footer: whatFor }),
          },
          ...(nsec
            ? [
                {
                  items: [row(text('vl_login.private_key'), nsec, isShown ? nsec : '•'.repeat(20))],
                  footer: text('vl_usercenter.private_key_description'),
                },
              ]
            : []),
        ]}
        footerWidget={
          nsec &&
          !isShown && (
            <div className={styles.button}>
              <KnButton.tonal expanded height={Adapt.px(48)} onTap={() => setShown(true)}>
                {text('vl_common.show_private_key')}
              </KnButton.tonal>
            </div>
          )
        }
      />
    </KnScaffold>
  );
}
