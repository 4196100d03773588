import type { ReactNode } from 'react';
import { KnButton } from '../vl_common/component/button/KnButton.tsx';
import { LoseFocusWrap } from '../vl_common/component/input/LoseFocusWrap.tsx';
import { KnText } from '../vl_common/component/KnText.tsx';
import { KnAppBar } from '../vl_common/component/page/KnAppBar.tsx';
import { KnScaffold } from '../vl_common/component/page/KnScaffold.tsx';
import { Adapt } from '../vl_common/utils/Adapt.ts';
import { ColorToken } from '../vl_theme/ColorToken.ts';
import styles from './StepPage.module.css';

interface StepPageProps {
  barTitle?: string;
  title?: string;
  subtitle?: string;
  /** What the button below says. */
  action: string;
  /** Without it the button is off: something is missing, or under way. */
  onAction: (() => void) | undefined;
  children: ReactNode;
}

/** A page on the way into the first circle: it asks for something, and its button leads on. */
export function StepPage(props: StepPageProps) {
  const { barTitle, title, subtitle, action, onAction, children } = props;
  return (
    <LoseFocusWrap>
      <KnScaffold
        appBar={<KnAppBar title={barTitle} />}
        bottomWidget={
          <KnButton.filled expanded height={Adapt.px(48)} onTap={onAction}>
            {action}
          </KnButton.filled>
        }
      >
        <div className={styles.content}>
          {title && (
            <header className={styles.header}>
              <KnText.titleLarge textAlign="center" headingLevel={1}>
                {title}
              </KnText.titleLarge>
              <KnText.bodyMedium textAlign="center" colorToken={ColorToken.onSurfaceVariant}>
                {subtitle}
              </KnText.bodyMedium>
            </header>
          )}
          {children}
        </div>
      </KnScaffold>
    </LoseFocusWrap>
  );
}
