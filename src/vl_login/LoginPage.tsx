import { useEffect } from 'react';
import type { WebPages } from '../chatcore/common/config/Operator.ts';
import { loadPart } from '../platform/loadPart.ts';
import { throughGaps } from '../platform/throughGaps.ts';
import { BannerCarousel } from '../vl_common/component/BannerCarousel.tsx';
import { FilledButton, TextButton } from '../vl_common/component/button/PushButton.tsx';
import { Drawing } from '../vl_common/component/image/Drawing.tsx';
import { firstDrawings } from '../vl_common/component/image/firstDrawings.ts';
import { KnCheckbox } from '../vl_common/component/input/KnCheckbox.tsx';
import { KnText } from '../vl_common/component/KnText.tsx';
import { KnScaffold } from '../vl_common/component/page/KnScaffold.tsx';
import { useStatusBarColor } from '../vl_common/navigator/useStatusBarColor.ts';
import { loadForTap } from '../vl_common/page/loadForTap.ts';
import { useOneAtATime } from '../vl_common/page/useOneAtATime.ts';
import { WaitingLinks } from '../vl_common/scheme/WaitingLinks.ts';
import { Adapt } from '../vl_common/utils/Adapt.ts';
import { useText } from '../vl_common/utils/useText.ts';
import { useApp } from '../vl_common/VLApp.ts';
import { ColorToken } from '../vl_theme/ColorToken.ts';
import styles from './LoginPage.module.css';

const banners = [
  [firstDrawings['onboarding-welcome'], 'vl_login.carousel_title_1', 'vl_login.carousel_text_1'],
  [firstDrawings['onboarding-nostr'], 'vl_login.carousel_title_2', 'vl_login.carousel_text_2'],
  [firstDrawings['onboarding-circle'], 'vl_login.carousel_title_3', 'vl_login.carousel_text_3'],
  [firstDrawings['onboarding-relays'], 'vl_login.carousel_title_4', 'vl_login.carousel_text_4'],
] as const;

/** The pages behind the buttons: the first screen does without them. */
const loadPages = () => import('./firstPages.ts');

/** The first page while nobody is signed in. Its buttons wait for what must be there after a login. */
export function LoginPage({ isReady }: { isReady: Promise<unknown> }) {
  const text = useText();
  const app = useApp();
  const { webPages } = app.client.needs.operator;
  const [, during] = useOneAtATime();
  const whenReady = () =>
    loadForTap(app, async () => {
      const [pages] = await Promise.all([throughGaps(() => loadPart(loadPages)), isReady]);
      return pages;
    });
  useStatusBarColor('#a855f7'); // where the page's gradient begins
  useEffect(() => {
    isReady.then(loadPages).catch(() => {}); // a tap tries again, and tells people if it fails
  }, [isReady]);

  const open = (page: 'ProfileSetupPage' | 'AccountKeyLoginPage') => () =>
    during(async () => {
      app.client.login.getReady();
      const pages = await whenReady();
      if (!pages) return;
      const Page = pages[page];
      void app.navigator.pushPage(<Page />);
    });
  const useSigner = () =>
    during(async () => {
      const pages = await whenReady();
      await pages?.loginWithSigner(app);
    });

  return (
    <KnScaffold ignoreSafeArea>
      {/* Bright words and drawings on a coloured ground. */}
      <div className={styles.page} data-dark>
        <div className={styles.banners}>
          <BannerCarousel
            height={Adapt.py(460)}
            period={5000}
            padding={Adapt.px(32)}
            items={banners.map(([drawing, title, words]) => ({
              image: <Drawing src={drawing} width={Adapt.px(280)} height="100%" fit="contain" />,
              title: text(title),
              text: text(words),
            }))}
          />
        </div>
        <div className={styles.actions}>
          {new WaitingLinks(app.client.cache).invitation && (
            <KnText.titleMedium textAlign="center">
              {text('vl_login.invitation_is_waiting')}
            </KnText.titleMedium>
          )}
          <FilledButton
            expanded
            height={Adapt.py(48)}
            backgroundColor={ColorToken.white}
            foregroundColor={ColorToken.sovna}
            onTap={open('ProfileSetupPage')}
          >
            {text('vl_login.get_started')}
          </FilledButton>
          <TextButton
            expanded
            height={Adapt.py(48)}
            color={ColorToken.white}
            onTap={open('AccountKeyLoginPage')}
          >
            {text('vl_login.have_account')}
          </TextButton>
          {webPages && <Terms {...webPages} />}
          {app.client.host.signerApps && (
            <button type="button" className={styles.signer} onClick={useSigner}>
              <Drawing src={firstDrawings.icon_login_amber} width={Adapt.px(48)} />
              <KnText.labelSmall>{text('vl_login.login_with_signer')}</KnText.labelSmall>
            </button>
          )}
        </div>
      </div>
    </KnScaffold>
  );
}

/** People agree by going on, so the tick can't be removed. In every language the privacy policy is named first. */
function Terms({ privacyPolicy, termsOfService }: WebPages) {
  const text = useText();
  const places = { privacy_policy: '|', terms_of_service: '|' };
  const [before, between, after] = text('vl_login.agree_to_terms', places).split('|');
  return (
    <div className={styles.terms}>
      <KnCheckbox value size={Adapt.px(32)} />
      <p className={styles.sentence}>
        {before}
        <Link to={privacyPolicy}>{text('vl_login.privacy_policy')}</Link>
        {between}
        <Link to={termsOfService}>{text('vl_login.terms_of_service')}</Link>
        {after}
      </p>
    </div>
  );
}

function Link({ to, children }: { to: string; children: string }) {
  return (
    <a href={to} target="_blank" rel="noreferrer" className={styles.link}>
      {children}
    </a>
  );
}
