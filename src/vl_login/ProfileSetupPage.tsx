import { useState } from 'react';
import { KnButton } from '../vl_common/component/button/KnButton.tsx';
import { KnTextField } from '../vl_common/component/input/KnTextField.tsx';
import { LoseFocusWrap } from '../vl_common/component/input/LoseFocusWrap.tsx';
import { KnDescription } from '../vl_common/component/KnDescription.tsx';
import { KnText } from '../vl_common/component/KnText.tsx';
import { VLLoading } from '../vl_common/component/overlay/VLLoading.ts';
import { KnAppBar } from '../vl_common/component/page/KnAppBar.tsx';
import { KnScaffold } from '../vl_common/component/page/KnScaffold.tsx';
import { Adapt } from '../vl_common/utils/Adapt.ts';
import { useNotifier } from '../vl_common/utils/useNotifier.ts';
import { useOneAtATime } from '../vl_common/utils/useOneAtATime.ts';
import { useText } from '../vl_common/utils/useText.ts';
import { useApp } from '../vl_common/utils/VLApp.ts';
import { ColorToken } from '../vl_theme/ColorToken.ts';
import { AvatarPreview } from './AvatarPreview.tsx';
import { CircleSelectionPage } from './CircleSelectionPage.tsx';
import { OnboardingController } from './OnboardingController.ts';
import styles from './steps.module.css';

/** Makes a new account. */
export function ProfileSetupPage() {
  const text = useText();
  const app = useApp();
  const { navigator, overlays } = app;
  const [controller] = useState(() => new OnboardingController(app));
  const [isBusy, during] = useOneAtATime();
  useNotifier(controller.firstName);
  const canGoOn = controller.hasValidProfile && !isBusy;

  async function signUp() {
    if (!controller.hasValidProfile) return;
    await VLLoading.during(overlays, () => controller.invokeLoginAction());
    void navigator.pushPage(<CircleSelectionPage />);
  }

  return (
    <LoseFocusWrap>
      <KnScaffold
        appBar={<KnAppBar />}
        bottomWidget={
          <KnButton.filled
            expanded
            height={Adapt.px(48)}
            onTap={canGoOn ? () => during(signUp) : undefined}
          >
            {text('vl_common.next')}
          </KnButton.filled>
        }
      >
        <div className={styles.content}>
          <header className={styles.header}>
            <KnText.titleLarge textAlign="center">
              {text('vl_login.profile_setup_title')}
            </KnText.titleLarge>
            <KnText.bodyMedium textAlign="center" colorToken={ColorToken.onSurfaceVariant}>
              {text('vl_login.profile_setup_subtitle')}
            </KnText.bodyMedium>
          </header>
          <AvatarPreview avatar$={controller.avatar} />
          <div className={styles.fields}>
            <KnTextField
              text$={controller.firstName}
              placeholder={text('vl_login.first_name_placeholder')}
              textInputAction="next"
            />
            <KnTextField
              text$={controller.lastName}
              placeholder={text('vl_login.last_name_placeholder')}
              textInputAction="done"
              onSubmitted={() => during(signUp)}
            />
            <KnDescription text={text('vl_login.profile_setup_name_hint')} />
          </div>
        </div>
      </KnScaffold>
    </LoseFocusWrap>
  );
}
