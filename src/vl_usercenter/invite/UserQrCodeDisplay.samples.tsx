import { qrColors } from './qrColors.ts';
import { UserQrCodeDisplay } from './UserQrCodeDisplay.tsx';

const LONG = `https://sovna.example/sovna/invite?keypackage=CMP:${'aB3-'.repeat(110)}&relay=wss%3A%2F%2Frelay`;

export function Samples() {
  return (
    <div style={{ display: 'grid', gap: 16 }}>
      <UserQrCodeDisplay data={LONG} name="Ann" color={qrColors[0]} />
      {qrColors.map((color) => (
        <UserQrCodeDisplay
          key={color}
          data="https://sovna.example/npub1"
          name="Ann"
          color={color}
        />
      ))}
    </div>
  );
}
