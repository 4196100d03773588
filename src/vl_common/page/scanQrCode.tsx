import { KnAppBar } from '../component/page/KnAppBar.tsx';
import { KnScaffold } from '../component/page/KnScaffold.tsx';
import type { VLApp } from '../VLApp.ts';

/** Opens the scanner. Returns the text of the code, or nothing if people go back. */
export async function scanQrCode({ navigator, localized }: VLApp): Promise<string | undefined> {
  const { CommonScanPage } = await import('./CommonScanPage.tsx');
  return navigator.pushPage<string>(
    <KnScaffold appBar={<KnAppBar title={localized.text('vl_common.scan_qr_code')} />}>
      <CommonScanPage />
    </KnScaffold>,
  );
}
