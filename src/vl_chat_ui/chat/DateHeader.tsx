import { memo } from 'react';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useLocalized } from '../../vl_common/utils/useText.ts';
import { localeTags } from '../../vl_localizable/localeTags.ts';
import styles from './DateHeader.module.css';
import { getVerboseDateTimeRepresentation } from './getVerboseDateTimeRepresentation.ts';

interface DateHeaderProps {
  time: number;
  /** Its change at midnight draws the header anew. */
  today: string;
}

export const DateHeader = memo(function DateHeader({ time }: DateHeaderProps) {
  const locale = useNotifier(useLocalized().localeNotifier);
  const text = getVerboseDateTimeRepresentation(new Date(time), localeTags[locale]);
  return <div className={styles.header}>{text}</div>;
});
