import { useState } from 'react';
import { Adapt } from '../../utils/Adapt.ts';
import { KnCheckbox } from './KnCheckbox.tsx';
import { KnRadio } from './KnRadio.tsx';
import { KnSwitch } from './KnSwitch.tsx';

export function Samples() {
  const [isOn, setOn] = useState(true);
  return (
    <div style={{ display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: 16 }}>
      <KnSwitch aria-label="On or off" value={isOn} onChanged={setOn} />
      <KnSwitch aria-label="The opposite" value={!isOn} onChanged={(value) => setOn(!value)} />
      <KnSwitch aria-label="Disabled" value={isOn} />
      <KnCheckbox value size={Adapt.px(32)} />
      <KnCheckbox value={false} size={Adapt.px(32)} />
      <KnRadio value="a" groupValue="a" />
      <KnRadio value="b" groupValue="a" />
    </div>
  );
}
