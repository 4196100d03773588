import type { ReactNode } from 'react';
import type { ColorToken } from '../../vl_theme/ColorToken.ts';
import styles from './KnText.module.css';

interface KnTextProps {
  children: ReactNode;
  /** Without one the text has the colour of what is around it. */
  colorToken?: ColorToken;
  customColor?: string;
  isBold?: boolean;
  /** What does not fit ends in "…". */
  maxLines?: number;
  textAlign?: 'start' | 'center' | 'end';
  /** For a title. People who hear the page jump from one to the next: 1 is the page's own. */
  headingLevel?: 1 | 2;
  /** 'auto' for everything that people wrote. */
  dir?: 'auto';
}

type TextStyle =
  | 'headlineSmall'
  | 'titleLarge'
  | 'titleMedium'
  | 'titleSmall'
  | 'bodyLarge'
  | 'bodyMedium'
  | 'bodySmall'
  | 'labelLarge'
  | 'labelMedium'
  | 'labelSmall';

function inStyle(style: TextStyle) {
  return function KnText(props: KnTextProps) {
    const { children, colorToken, customColor, isBold, maxLines, textAlign, dir } = props;
    const Element = props.headingLevel ? (`h${props.headingLevel}` as const) : 'span';
    const cut = maxLines === 1 ? styles.oneLine : maxLines ? styles.someLines : '';
    return (
      <Element
        dir={dir}
        className={`${styles[style]} ${styles.text} ${isBold ? styles.bold : ''} ${cut}`}
        style={{ color: colorToken ?? customColor, textAlign, WebkitLineClamp: maxLines }}
      >
        {children}
      </Element>
    );
  };
}

export const KnText = {
  headlineSmall: inStyle('headlineSmall'),
  titleLarge: inStyle('titleLarge'),
  titleMedium: inStyle('titleMedium'),
  titleSmall: inStyle('titleSmall'),
  bodyLarge: inStyle('bodyLarge'),
  bodyMedium: inStyle('bodyMedium'),
  bodySmall: inStyle('bodySmall'),
  labelLarge: inStyle('labelLarge'),
  labelMedium: inStyle('labelMedium'),
  labelSmall: inStyle('labelSmall'),
};
