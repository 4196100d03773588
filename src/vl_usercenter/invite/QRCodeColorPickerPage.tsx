import { useState } from 'react';
import { KnButton } from '../../vl_common/component/button/KnButton.tsx';
import { KnAppBar } from '../../vl_common/component/page/KnAppBar.tsx';
import { KnScaffold } from '../../vl_common/component/page/KnScaffold.tsx';
import { useText } from '../../vl_common/utils/useText.ts';
import { useApp } from '../../vl_common/VLApp.ts';
import styles from './invite.module.css';
import { type QrColor, qrColors } from './qrColors.ts';
import { UserQrCodeDisplay } from './UserQrCodeDisplay.tsx';

interface QRCodeColorPickerPageProps {
  data: string;
  name: string;
  initialColor: QrColor;
}

/** Closes with the chosen colour, or without one. */
export function QRCodeColorPickerPage({ data, name, initialColor }: QRCodeColorPickerPageProps) {
  const text = useText();
  const { navigator } = useApp();
  const [selectedColor, setSelectedColor] = useState(initialColor);
  const close = (
    <KnButton.icon icon="close" label={text('vl_common.close')} onTap={() => navigator.pop()} />
  );
  const done = (
    <KnButton.icon
      icon="check"
      label={text('vl_common.confirm')}
      onTap={() => navigator.pop(selectedColor)}
    />
  );
  return (
    <KnScaffold
      appBar={<KnAppBar title={text('vl_usercenter.color')} leading={close} actions={done} />}
    >
      <div className={styles.content}>
        <UserQrCodeDisplay data={data} name={name} color={selectedColor} />
        <div className={styles.swatches}>
          {qrColors.map((color, i) => (
            <button
              key={color}
              type="button"
              className={styles.swatch}
              style={{ backgroundColor: color }}
              aria-label={text('vl_usercenter.color_number', { number: String(i + 1) })}
              aria-pressed={color === selectedColor}
              onClick={() => setSelectedColor(color)}
            />
          ))}
        </div>
      </div>
    </KnScaffold>
  );
}
