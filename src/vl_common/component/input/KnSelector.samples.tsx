import { useState } from 'react';
import { ValueNotifier } from '../../../platform/ValueNotifier.ts';
import { KnSelector } from './KnSelector.tsx';

const ITEMS = [
  { value: 'code', label: 'My code' },
  { value: 'scan', label: 'Scan' },
];

export function Samples() {
  const [mode$] = useState(() => new ValueNotifier<string | undefined>('code'));
  return <KnSelector items={ITEMS} value$={mode$} />;
}
