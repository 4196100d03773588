import { useState } from 'react';
import { ValueNotifier } from '../../../platform/ValueNotifier.ts';
import { KnSearch } from './KnSearch.tsx';

export function Samples() {
  const [empty$] = useState(() => new ValueNotifier(''));
  const [query$] = useState(() => new ValueNotifier('Ada'));
  return (
    <div style={{ display: 'grid', gap: 16 }}>
      <KnSearch text$={empty$} placeholder="Search by name or public key" />
      <KnSearch text$={query$} placeholder="Search by name or public key" />
    </div>
  );
}
