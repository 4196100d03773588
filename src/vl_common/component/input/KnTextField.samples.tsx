import { useState } from 'react';
import { ValueNotifier } from '../../../platform/ValueNotifier.ts';
import { KnTextField } from './KnTextField.tsx';

export function Samples() {
  const [empty$] = useState(() => new ValueNotifier(''));
  const [name$] = useState(() => new ValueNotifier('Ada Lind'));
  const [about$] = useState(
    () => new ValueNotifier('Grows with its text.\nThis is the second line.'),
  );
  return (
    <div style={{ display: 'grid', gap: 16 }}>
      <KnTextField text$={empty$} placeholder="Name" />
      <KnTextField text$={name$} placeholder="Name" />
      <KnTextField text$={name$} placeholder="Name" enabled={false} />
      <KnTextField text$={name$} placeholder="Relay address" error="Check the address" />
      <KnTextField text$={about$} placeholder="About you" maxLines={Number.POSITIVE_INFINITY} />
      <KnTextField text$={empty$} placeholder="Private key" isSecret />
    </div>
  );
}
