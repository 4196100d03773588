import { KnAppBar } from '../component/page/KnAppBar.tsx';
import { KnScaffold } from '../component/page/KnScaffold.tsx';
import type { VLApp } from '../VLApp.ts';
import { loadForTap } from './loadForTap.ts';

/** Opens the scanner. Returns the text of the code, or nothing if people go back. */
export async function scanQrCode(app: VLApp): Promise<string | undefined> {
  const loaded = await loadForTap(app, () => import('./CommonScanPage.tsx'));
  if (!loaded) return undefined;
  return app.navigator.pushPage<string>(
    <KnScaffold appBar={<KnAppBar title={app.localized.text('vl_common.scan_qr_code')} />}>
      <loaded.CommonScanPage />
    </KnScaffold>,
  );
}
