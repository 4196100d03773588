import type { ReactNode } from 'react';
import { ColorToken } from '../../../vl_theme/ColorToken.ts';
import { Adapt } from '../../utils/Adapt.ts';
import type { IconName } from '../image/images.ts';
import { KnIcon } from '../KnIcon.tsx';
import { KnText } from '../KnText.tsx';
import styles from './Explanation.module.css';
import { KnAppBar } from './KnAppBar.tsx';
import { KnScaffold } from './KnScaffold.tsx';

interface PageProps {
  title: string;
  subtitle: string;
  children: ReactNode;
}

/** A page that explains something. */
function Page({ title, subtitle, children }: PageProps) {
  return (
    <KnScaffold appBar={<KnAppBar title={title} />}>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll, and often there is nothing else to focus */}
      <div className={styles.page} tabIndex={0}>
        <header className={styles.header}>
          <KnText.headlineSmall>{subtitle}</KnText.headlineSmall>
        </header>
        {children}
      </div>
    </KnScaffold>
  );
}

function Section({ title, children }: { title?: string; children: ReactNode }) {
  return (
    <section className={styles.section}>
      {title && (
        <h2 className={styles.title}>
          <KnText.titleLarge>{title}</KnText.titleLarge>
        </h2>
      )}
      {children}
    </section>
  );
}

interface CardProps {
  icon: IconName;
  children: string;
}

function Card({ icon, children }: CardProps) {
  return (
    <div className={styles.card}>
      <Point icon={icon}>{children}</Point>
    </div>
  );
}

/** Several of them fit into one box. */
function Point({ icon, children }: CardProps) {
  return (
    <div className={styles.point}>
      <span className={styles.icon}>
        <KnIcon icon={icon} size={Adapt.px(24)} color="currentColor" />
      </span>
      <KnText.bodyMedium>{children}</KnText.bodyMedium>
    </div>
  );
}

function Question({ question, answer }: { question: string; answer: string }) {
  return (
    <div className={styles.card}>
      <h3 className={styles.question}>
        <KnText.titleSmall>{question}</KnText.titleSmall>
      </h3>
      <KnText.bodyMedium colorToken={ColorToken.onSurfaceVariant}>{answer}</KnText.bodyMedium>
    </div>
  );
}

/** What pages that explain something are made of. */
export const Explanation = {
  Page,
  Section,
  Card,
  Point,
  Question,
  Box: ({ children }: { children: ReactNode }) => <div className={styles.card}>{children}</div>,
};
