import { useRef, useState } from 'react';
import { LONGEST_NAME } from '../chatcore/common/plainName.ts';
import { focusOnOpening } from '../vl_common/component/input/focusOnOpening.ts';
import { KnTextField } from '../vl_common/component/input/KnTextField.tsx';
import { KnDescription } from '../vl_common/component/KnDescription.tsx';
import { VLLoading } from '../vl_common/component/overlay/VLLoading.ts';
import { useOneAtATime } from '../vl_common/page/useOneAtATime.ts';
import { WaitingLinks } from '../vl_common/scheme/WaitingLinks.ts';
import { useNotifier } from '../vl_common/utils/useNotifier.ts';
import { useText } from '../vl_common/utils/useText.ts';
import { useApp } from '../vl_common/VLApp.ts';
import { AvatarPreview } from './AvatarPreview.tsx';
import { CircleSelectionPage } from './CircleSelectionPage.tsx';
import { OnboardingController } from './OnboardingController.ts';
import styles from './StepPage.module.css';
import { StepPage } from './StepPage.tsx';

/** Makes a new account. */
export function ProfileSetupPage() {
  const text = useText();
  const app = useApp();
  const { navigator, overlays } = app;
  const [controller] = useState(() => new OnboardingController(app));
  const [isBusy, during] = useOneAtATime();
  const lowerField = useRef<HTMLElement>(null);
  useNotifier(controller.firstName);
  const firstName = {
    text$: controller.firstName,
    placeholder: text('vl_login.first_name_placeholder'),
  };
  const lastName = {
    text$: controller.lastName,
    placeholder: text('vl_login.last_name_placeholder'),
  };
  const [upper, lower] = controller.beginsWithLastName
    ? [lastName, firstName]
    : [firstName, lastName];
  const canGoOn = controller.hasValidProfile && !isBusy;

  async function signUp() {
    if (!controller.hasValidProfile) return;
    const isStillHere = navigator.markPlace();
    await VLLoading.during(overlays, () => controller.invokeLoginAction());
    if (isStillHere()) void navigator.pushPage(<CircleSelectionPage />);
  }

  return (
    <StepPage
      title={text('vl_login.profile_setup_title')}
      subtitle={text(
        new WaitingLinks(app.client.cache).invitation
          ? 'vl_login.invitation_is_waiting'
          : 'vl_login.profile_setup_subtitle',
      )}
      action={text('vl_common.next')}
      onAction={canGoOn ? () => during(signUp) : undefined}
    >
      <AvatarPreview avatar$={controller.avatar} />
      <div className={styles.fields}>
        <KnTextField
          ref={focusOnOpening}
          {...upper}
          maxLength={LONGEST_NAME}
          textInputAction="next"
          onSubmitted={() => lowerField.current?.focus()}
        />
        <KnTextField
          ref={lowerField}
          {...lower}
          maxLength={LONGEST_NAME}
          textInputAction="done"
          onSubmitted={() => during(signUp)}
        />
        <KnDescription text={text('vl_login.profile_setup_name_hint')} />
      </div>
    </StepPage>
  );
}
