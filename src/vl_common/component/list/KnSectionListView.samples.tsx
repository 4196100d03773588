import { useState } from 'react';
import { ValueNotifier } from '../../../platform/ValueNotifier.ts';
import { KnButton } from '../button/KnButton.tsx';
import { KnSectionListView } from './KnSectionListView.tsx';

const onTap = () => {};

export function Samples() {
  const [name$] = useState(() => new ValueNotifier('Ada Lind'));
  const [isOn$] = useState(() => new ValueNotifier(true));
  const [theme$] = useState(() => new ValueNotifier<unknown>('light'));
  const [isEditing, setEditing] = useState(false);
  return (
    <div style={{ margin: '0 -16px' }}>
      <KnSectionListView
        shrinkWrap
        items={[
          {
            header: 'Profile',
            footer: 'People you chat with see your name and photo.',
            items: [
              { kind: 'label', icon: 'search', title: 'Name', value$: name$, onTap },
              {
                kind: 'label',
                title: 'A row with a title that is longer than the screen is wide and then some',
                subtitle: 'And with a subtitle',
                onTap,
              },
              { kind: 'switcher', title: 'Notifications', value$: isOn$ },
            ],
          },
          {
            header: 'Theme',
            items: [
              { kind: 'selected', title: 'Light', value: 'light', selected$: theme$ },
              { kind: 'selected', title: 'Dark', value: 'dark', selected$: theme$ },
            ],
          },
          {
            headerWidget: (
              <KnButton.text onTap={() => setEditing(!isEditing)}>
                {isEditing ? 'Done' : 'Edit'}
              </KnButton.text>
            ),
            isEditing,
            onDelete: onTap,
            items: [{ kind: 'label', title: 'wss://relay.example', onTap }],
          },
          { buttonText: 'Delete account', onTap },
        ]}
      />
    </div>
  );
}
