import { KnButton } from '../vl_common/component/button/KnButton.tsx';
import { CommonImage } from '../vl_common/component/image/CommonImage.tsx';
import { KnText } from '../vl_common/component/KnText.tsx';
import { CommonToast } from '../vl_common/component/overlay/CommonToast.ts';
import { scanQrCode } from '../vl_common/page/scanQrCode.tsx';
import { useOneAtATime } from '../vl_common/page/useOneAtATime.ts';
import { CircleIntroductionPage } from '../vl_common/scheme/CircleIntroductionPage.tsx';
import { ScanUtils } from '../vl_common/scheme/ScanUtils.ts';
import { Adapt } from '../vl_common/utils/Adapt.ts';
import { useText } from '../vl_common/utils/useText.ts';
import { useApp } from '../vl_common/VLApp.ts';
import { ColorToken } from '../vl_theme/ColorToken.ts';
import styles from './CircleEmptyWidget.module.css';

/** Stands in the place of the chats while the user is in no circle. */
export function CircleEmptyWidget() {
  const text = useText();
  const app = useApp();
  const [, during] = useOneAtATime();

  const scan = () =>
    during(async () => {
      const code = await scanQrCode(app);
      if (!code) return;
      const isUnderstood = await new ScanUtils(app).analysis(code);
      if (!isUnderstood)
        CommonToast.show(app.overlays, text('vl_common.failed_to_process_invite_link'));
    });

  return (
    <div className={styles.content}>
      <CommonImage name="empty" size={Adapt.px(120)} />
      <div className={styles.words}>
        <KnText.headlineSmall textAlign="center" headingLevel={2}>
          {text('vl_home.join_or_create_circle_now')}
        </KnText.headlineSmall>
        <KnText.titleSmall textAlign="center" colorToken={ColorToken.onSurfaceVariant}>
          {text('vl_home.unlock_advanced_model')}
        </KnText.titleSmall>
        <KnButton.text
          onTap={() => void app.navigator.pushPage(<CircleIntroductionPage />, 'present')}
        >
          {text('vl_home.what_is_circle')}
        </KnButton.text>
      </div>
      <div className={styles.actions}>
        <KnButton.filled
          expanded
          height={Adapt.px(52)}
          onTap={() => during(async () => app.modules.module('vl_login')?.joinCircle())}
        >
          {text('vl_home.join_circle')}
        </KnButton.filled>
        <KnButton.text expanded height={Adapt.px(52)} onTap={scan}>
          {text('vl_common.scan_qr_code')}
        </KnButton.text>
      </div>
    </div>
  );
}
