import type { ReactNode } from 'react';
import { useText } from '../../utils/useText.ts';

/** A button of a `KnAlertDialog`. */
export interface KnAlertAction<Value> {
  label: ReactNode;
  /** The dialog returns it when the button is tapped. */
  value: Value;
  isDestructive?: boolean;
  /** The dialog opens with the focus on this button: Enter is enough. Without one it is on the first. */
  isDefault?: boolean;
}

const Ok = () => useText()('vl_common.ok');
const Cancel = () => useText()('vl_common.cancel');

export const KnAlertAction = {
  ok: { label: <Ok />, value: true },
  cancel: { label: <Cancel />, value: false },
};
