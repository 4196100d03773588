import type { ReactNode } from 'react';
import type { ValueNotifier } from '../../../platform/ValueNotifier.ts';
import type { DrawingName, IconName } from '../image/images.ts';

/**
 * Lists are made of plain descriptions of their rows. What can change in a row is a notifier, which the creator of
 * the list owns: the row listens to it, and the list stays as it is.
 */
export type ListViewItem = LabelItemModel | SwitcherItemModel | SelectedItemModel | CustomItemModel;

interface RowTexts {
  icon?: IconName | DrawingName;
  title: string;
  subtitle?: string;
}

/** A title and perhaps its value. */
export interface LabelItemModel extends RowTexts {
  kind: 'label';
  value$?: ValueNotifier<string | number>;
  onTap?: () => void;
}

/** Something that is on or off. */
export interface SwitcherItemModel extends RowTexts {
  kind: 'switcher';
  value$: ValueNotifier<boolean>;
  /** Gets the new position, and has to change the notifier. Without it the switch changes the notifier itself. */
  onChanged?: (value: boolean) => void;
}

/** One of several: all rows of the choice share a notifier. */
export interface SelectedItemModel<Value = unknown> extends RowTexts {
  kind: 'selected';
  value: Value;
  selected$: ValueNotifier<Value>;
  /** Is called with a tap, and has to change the notifier. Without it the tap changes the notifier itself. */
  onTap?: () => void;
}

/** A row with parts of one's own. */
export interface CustomItemModel extends Partial<RowTexts> {
  kind: 'custom';
  leading?: ReactNode;
  titleWidget?: ReactNode;
  subtitleWidget?: ReactNode;
  trailing?: ReactNode;
  /** Whether the tap leads to another page. Without a trailing part it does, if nothing else is said. */
  leadsOn?: boolean;
  /** In place of everything else. */
  customWidget?: ReactNode;
  onTap?: () => void;
}
