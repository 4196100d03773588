import type { ReactNode } from 'react';
import { useText } from '../../utils/useText.ts';

/** A button of a `KnAlertDialog`. */
export interface KnAlertAction<Value> {
  label: ReactNode;
  /** What the dialog answers with. */
  value: Value;
  isDestructive?: boolean;
}

const Ok = () => useText()('vl_common.ok');
const Cancel = () => useText()('vl_common.cancel');

export const KnAlertAction = {
  ok: { label: <Ok />, value: true },
  cancel: { label: <Cancel />, value: false },
};
