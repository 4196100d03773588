import { useContext, useEffect, useState } from 'react';
import type { Circle } from '../../chatcore/circle/Circle.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { KnButton } from '../../vl_common/component/button/KnButton.tsx';
import type { IconName } from '../../vl_common/component/image/images.ts';
import { KnSelector } from '../../vl_common/component/input/KnSelector.tsx';
import { KnProgressIndicator } from '../../vl_common/component/KnProgressIndicator.tsx';
import { KnText } from '../../vl_common/component/KnText.tsx';
import { CommonToast } from '../../vl_common/component/overlay/CommonToast.ts';
import { KnAlertDialog } from '../../vl_common/component/overlay/KnAlertDialog.tsx';
import { VLLoading } from '../../vl_common/component/overlay/VLLoading.ts';
import { ClosePageContext } from '../../vl_common/component/page/ClosePageContext.ts';
import { KnAppBar } from '../../vl_common/component/page/KnAppBar.tsx';
import { KnScaffold } from '../../vl_common/component/page/KnScaffold.tsx';
import { CommonScanPage } from '../../vl_common/page/CommonScanPage.tsx';
import { useOneAtATime } from '../../vl_common/page/useOneAtATime.ts';
import { getUserShowName } from '../../vl_common/utils/getUserShowName.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { useApp, useCore } from '../../vl_common/VLApp.ts';
import { ColorToken } from '../../vl_theme/ColorToken.ts';
import { InviteLinkManager } from './InviteLinkManager.ts';
import styles from './invite.module.css';
import { QRCodeColorPickerPage } from './QRCodeColorPickerPage.tsx';
import { type QrColor, qrColors } from './qrColors.ts';
import { shareCode, showLink } from './shareInvitation.tsx';
import { UserQrCodeDisplay } from './UserQrCodeDisplay.tsx';

interface QRCodeDisplayPageProps {
  /** The hosted circle to invite people into. Without it, they are invited into a chat with the user. */
  circle?: Circle;
}

type QRCodePageMode = 'code' | 'scan';

/** Shows an invitation, or the camera. Closes with the text of a scanned code. */
export function QRCodeDisplayPage({ circle }: QRCodeDisplayPageProps) {
  const text = useText();
  const app = useApp();
  const core = useCore();
  const closePage = useContext(ClosePageContext);
  const [links] = useState(() => new InviteLinkManager(app.client, core));
  const [color, setColor] = useState<QrColor>(qrColors[0]);
  const [link, setLink] = useState<string>();
  const [mode$] = useState(() => new ValueNotifier<QRCodePageMode | undefined>('code'));
  const mode = useNotifier(mode$);
  const [hasFailed, setFailed] = useState(false);
  const [, during] = useOneAtATime();
  const name = circle ? circle.name : getUserShowName(core.account.me);

  const load = async () =>
    setLink(
      circle
        ? await links.generateCircleInviteLink(circle)
        : await links.generateKeyPackageInviteLink(),
    );
  const begin = async () => {
    try {
      await load();
    } catch (error) {
      setFailed(true);
      if (circle) closePage?.(); // the circle may refuse to give a code, also later
      throw error;
    }
  };
  useEffect(() => void during(begin), []);

  async function pickColor(data: string) {
    const page = <QRCodeColorPickerPage data={data} name={name} initialColor={color} />;
    const picked = await app.navigator.pushPage<QrColor>(page, 'present');
    if (picked) setColor(picked);
  }

  async function reset() {
    const isSure = await KnAlertDialog.confirm(app.overlays, {
      title: text('vl_usercenter.regenerate_invite_link'),
      content: circle
        ? text('vl_usercenter.reset_circle_invite_confirm')
        : text('vl_usercenter.regenerate_confirm_content'),
      confirmText: text('vl_usercenter.reset'),
    });
    if (!isSure) return;
    await VLLoading.during(app.overlays, async () => {
      if (circle) await links.regenerateCircleInviteLink(circle);
      else await links.regenerateKeyPackageInviteLink();
      await load();
    });
    CommonToast.show(app.overlays, text('vl_usercenter.invite_link_regenerated'));
  }

  const modes = [
    { value: 'code' as const, label: text('vl_usercenter.code') },
    { value: 'scan' as const, label: text('vl_usercenter.scan') },
  ];
  const title = (
    <h1 className={styles.heading} aria-label={text('vl_usercenter.invite')}>
      <KnSelector items={modes} value$={mode$} />
    </h1>
  );
  const appBar = <KnAppBar title={title} />;
  if (mode === 'scan') {
    return (
      <KnScaffold appBar={appBar}>
        <CommonScanPage />
      </KnScaffold>
    );
  }
  return (
    <KnScaffold appBar={appBar}>
      <div className={styles.content}>
        {link ? (
          <>
            <UserQrCodeDisplay data={link} name={name} color={color} showsIcon />
            <div className={styles.actions}>
              <Action
                icon="link"
                label={text('vl_usercenter.link')}
                onTap={() => during(() => showLink(app, link))}
              />
              <Action
                icon="share"
                label={text('vl_usercenter.share')}
                onTap={() => during(() => shareCode(app, link, color, name))}
              />
              <Action
                icon="icon_setting_theme"
                label={text('vl_usercenter.color')}
                onTap={() => during(() => pickColor(link))}
              />
            </div>
            <KnText.bodySmall textAlign="center" colorToken={ColorToken.onSurfaceVariant}>
              {circle
                ? text('vl_usercenter.qr_code_share_warning_circle')
                : text('vl_usercenter.qr_code_share_warning')}
            </KnText.bodySmall>
            <KnButton.outlined expanded onTap={() => during(reset)}>
              {text('vl_usercenter.reset')}
            </KnButton.outlined>
          </>
        ) : (
          <div className={styles.waiting}>
            {hasFailed ? (
              <KnText.bodyMedium>{text('vl_usercenter.no_invite_data')}</KnText.bodyMedium>
            ) : (
              <KnProgressIndicator.circular />
            )}
          </div>
        )}
      </div>
    </KnScaffold>
  );
}

function Action({ icon, label, onTap }: { icon: IconName; label: string; onTap: () => void }) {
  return (
    <span className={styles.action}>
      <KnButton.icon icon={icon} label={label} onTap={onTap} />
      <span aria-hidden>
        <KnText.labelMedium>{label}</KnText.labelMedium>
      </span>
    </span>
  );
}
