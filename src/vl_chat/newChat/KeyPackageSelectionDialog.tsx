import type { UserDBISAR } from '../../chatcore/account/UserDBISAR.ts';
import type { KeyPackageEvent } from '../../nostr/codecs/chats/Nip104.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { KnText } from '../../vl_common/component/KnText.tsx';
import { KnListView } from '../../vl_common/component/list/KnListView.tsx';
import { KnAlertDialog } from '../../vl_common/component/overlay/KnAlertDialog.tsx';
import type { Overlays } from '../../vl_common/component/overlay/Overlays.ts';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { getUserShowName } from '../../vl_common/utils/getUserShowName.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { twoDigits } from '../../vl_common/utils/VLDateUtils.ts';
import { VLUserAvatar } from '../../vl_common/widgets/VLUserAvatar.tsx';
import type { Localized } from '../../vl_localizable/Localized.ts';
import { ColorToken } from '../../vl_theme/ColorToken.ts';
import styles from './KeyPackageSelectionDialog.module.css';

interface SelectionProps {
  user: ValueNotifier<UserDBISAR>;
  candidates: readonly KeyPackageEvent[];
  selectedKeyPackage: ValueNotifier<string>;
}

/** Asks in which of somebody's apps a chat should arrive. Returns an `encodedKeyPackage`. */
export const KeyPackageSelectionDialog = {
  async show(
    overlays: Overlays,
    user: ValueNotifier<UserDBISAR>,
    candidates: readonly KeyPackageEvent[],
  ): Promise<string | undefined> {
    const selectedKeyPackage = new ValueNotifier(candidates[0]?.encodedKeyPackage ?? '');
    const isChosen = await KnAlertDialog.confirm(overlays, {
      title: '',
      content: <Selection {...{ user, candidates, selectedKeyPackage }} />,
      confirmText: <Confirm />,
      barrierDismissible: false,
    });
    return isChosen ? selectedKeyPackage.value : undefined;
  },
};

const Confirm = () => useText()('vl_common.confirm');

function Selection({ user, candidates, selectedKeyPackage }: SelectionProps) {
  const text = useText();
  const owner = useNotifier(user);
  return (
    <div className={styles.content}>
      <div className={styles.owner}>
        <VLUserAvatar size={Adapt.px(48)} user={owner} />
        <div>
          <KnText.titleMedium maxLines={1} dir="auto">
            {getUserShowName(owner)}
          </KnText.titleMedium>
          <KnText.bodySmall>
            {text('vl_chat.chat_keys_found', { count: String(candidates.length) })}
          </KnText.bodySmall>
        </div>
      </div>
      <KnText.titleMedium>{text('vl_chat.select_key_package_title')}</KnText.titleMedium>
      <KnText.bodySmall colorToken={ColorToken.error}>
        {text('vl_chat.other_client_keypackages_warning')}
      </KnText.bodySmall>
      <div className={styles.list}>
        <KnListView
          shrinkWrap
          items={candidates.map(({ client, createTime, relays, encodedKeyPackage }) => ({
            kind: 'selected',
            title: client || text('vl_chat.unknown_app'),
            subtitle: describe(createTime, relays.length, text),
            value: encodedKeyPackage,
            selected$: selectedKeyPackage,
          }))}
        />
      </div>
    </div>
  );
}

/** "Created: 2025-03-07 • Relays: 2" */
function describe(createTime: number, relayCount: number, text: Localized['text']): string {
  const day = new Date(createTime * 1000);
  const date = [day.getFullYear(), day.getMonth() + 1, day.getDate()].map(twoDigits).join('-');
  return relayCount
    ? text('vl_chat.chat_key_details_with_relays', { date, count: String(relayCount) })
    : text('vl_chat.chat_key_details', { date });
}
