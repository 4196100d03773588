import { KnButton } from '../button/KnButton.tsx';
import { KnText } from '../KnText.tsx';
import { CommonToast } from './CommonToast.ts';
import { KnAlertDialog } from './KnAlertDialog.tsx';
import { KnDialog } from './KnDialog.tsx';
import { KnPicker } from './KnPicker.tsx';
import { useOverlays } from './OverlaysView.tsx';
import { VLLoading } from './VLLoading.ts';

export function Samples() {
  const overlays = useOverlays();

  const show = {
    Alert: () =>
      KnAlertDialog.confirm(overlays, {
        title: 'Delete this chat?',
        content: 'The chat and its messages are deleted from this device.',
        confirmText: 'Delete chat',
        isDestructive: true,
      }),
    Picker: () =>
      KnPicker.show(overlays, [
        { label: 'Delete for me', value: 'me' },
        { label: 'Delete for everyone', value: 'all', isDestructive: true },
      ]),
    'Input sheet': () =>
      KnDialog.showInputDialog(overlays, {
        title: 'Join a circle',
        label: 'Relay address',
        onConfirm: (address) => Promise.resolve(address.startsWith('wss://')),
      }),
    Dialog: () =>
      KnDialog.show(overlays, 'A card', (close) => (
        <>
          <KnText.bodyLarge>A card with any content</KnText.bodyLarge>
          <KnButton.text onTap={() => close()}>Close</KnButton.text>
        </>
      )),
    Toast: async () => CommonToast.show(overlays, 'Copied'),
    Loading: () =>
      VLLoading.during(overlays, () => new Promise((done) => setTimeout(done, 2000)), 'Joining…'),
  };

  return (
    <div style={{ display: 'flex', flexWrap: 'wrap', gap: 8 }}>
      {Object.entries(show).map(([name, onTap]) => (
        <KnButton.tonal key={name} onTap={onTap}>
          {name}
        </KnButton.tonal>
      ))}
    </div>
  );
}
