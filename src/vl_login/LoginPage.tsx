import { BannerCarousel } from '../vl_common/component/BannerCarousel.tsx';
import { KnButton } from '../vl_common/component/button/KnButton.tsx';
import { CommonImage } from '../vl_common/component/image/CommonImage.tsx';
import { KnScaffold } from '../vl_common/component/page/KnScaffold.tsx';
import { Adapt } from '../vl_common/utils/Adapt.ts';
import { useOneAtATime } from '../vl_common/utils/useOneAtATime.ts';
import { useText } from '../vl_common/utils/useText.ts';
import { useApp } from '../vl_common/utils/VLApp.ts';
import { ColorToken } from '../vl_theme/ColorToken.ts';
import styles from './LoginPage.module.css';

const banners = ['welcome', 'nostr', 'circle', 'relays'] as const;

/** Where everybody begins who is not signed in. */
export function LoginPage() {
  const text = useText();
  const { navigator } = useApp();
  const [, during] = useOneAtATime();

  const quickStart = () =>
    during(async () => {
      const { ProfileSetupPage } = await import('./ProfileSetupPage.tsx');
      void navigator.pushPage(<ProfileSetupPage />);
    });

  return (
    <KnScaffold ignoreSafeArea>
      <div className={styles.page}>
        <BannerCarousel
          height={Adapt.py(460)}
          period={5000}
          padding={Adapt.px(32)}
          items={banners.map((name, index) => ({
            image: <CommonImage name={`onboarding-${name}`} size={Adapt.px(280)} fit="contain" />,
            title: text(`vl_login.carousel_title_${index + 1}`),
            text: text(`vl_login.carousel_text_${index + 1}`),
          }))}
        />
        <div className={styles.actions}>
          <KnButton.filled
            expanded
            height={Adapt.py(48)}
            backgroundColor={ColorToken.white}
            foregroundColor={ColorToken.sovna}
            onTap={quickStart}
          >
            {text('vl_login.get_started')}
          </KnButton.filled>
        </div>
      </div>
    </KnScaffold>
  );
}
