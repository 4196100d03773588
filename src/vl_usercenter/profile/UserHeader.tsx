import { isPaidRelay } from '../../chatcore/circle/hosted/isPaidRelay.ts';
import { KnButton } from '../../vl_common/component/button/KnButton.tsx';
import { KnIcon } from '../../vl_common/component/KnIcon.tsx';
import { KnText } from '../../vl_common/component/KnText.tsx';
import { CircleJoinUtils } from '../../vl_common/scheme/CircleJoinUtils.tsx';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { useApp } from '../../vl_common/VLApp.ts';
import { VLUserAvatar } from '../../vl_common/widgets/VLUserAvatar.tsx';
import { ColorToken } from '../../vl_theme/ColorToken.ts';
import { openQRCodePage } from '../invite/openQRCodePage.tsx';
import { ProfileSettingsPage } from './ProfileSettingsPage.tsx';
import styles from './UserHeader.module.css';

/** The user, as the settings show them: the way to their profile, and to their QR code. */
export function UserHeader({ isPage }: { isPage: boolean }) {
  const text = useText();
  const app = useApp();
  const { client, navigator } = app;
  const { loginUser, login, needs } = client;
  const user = useNotifier(loginUser.user);
  const name = useNotifier(loginUser.name);
  const npub = useNotifier(loginUser.encodedPubkey);
  const { circle, core } = useNotifier(login.state);
  const isHosted = circle && isPaidRelay(circle.relayUrl, needs.operator);
  const isNearby = core?.circle.hasRelay === false;
  const inCircle = (page: () => Promise<unknown>) => () =>
    void (circle ? page() : new CircleJoinUtils(app).showJoinCircleGuideDialog());
  return (
    <div className={styles.user}>
      <button
        type="button"
        className={styles.profile}
        onClick={inCircle(() => navigator.pushPage(<ProfileSettingsPage />))}
      >
        <VLUserAvatar user={user} size={Adapt.px(60)} />
        <span className={styles.names}>
          <KnText.bodyLarge maxLines={1} dir="auto">
            {circle ? name : text('vl_usercenter.profile')}
          </KnText.bodyLarge>
          {!isNearby && (
            <KnText.bodyMedium maxLines={2} colorToken={ColorToken.onSurfaceVariant}>
              {circle
                ? shortForm(npub, isPage ? 25 : 20)
                : text('vl_home.join_or_create_circle_now')}
            </KnText.bodyMedium>
          )}
        </span>
      </button>
      {isHosted || isNearby ? (
        <KnIcon icon="chevron_forward" color={ColorToken.onSurfaceVariant} />
      ) : (
        <KnButton.icon
          icon="qr_code"
          label={text('vl_usercenter.invite')}
          onTap={inCircle(() => openQRCodePage(app))}
        />
      )}
    </div>
  );
}

/** `npub1abc...xyz`: the end tells keys apart as well as the start. */
function shortForm(npub: string, length: number): string {
  const half = (length - 3) / 2;
  return npub.length > length
    ? `${npub.slice(0, Math.floor(half))}...${npub.slice(-Math.ceil(half))}`
    : npub;
}
