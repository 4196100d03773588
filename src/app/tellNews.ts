import { NIP46StatusNotifier } from '../vl_common/push/NIP46StatusNotifier.ts';
import { signerCheck } from '../vl_common/push/signerCheck.ts';
import { tellCircleLoss } from '../vl_common/push/tellCircleLoss.ts';
import { tellFullDevice } from '../vl_common/push/tellFullDevice.ts';
import { tellRefusal } from '../vl_common/push/tellRefusal.ts';
import { tellSignerPage } from '../vl_common/push/tellSignerPage.ts';
import type { VLApp } from '../vl_common/VLApp.ts';

/** Shows news that people have to hear of on every page. */
export function tellNews(app: VLApp): void {
  const { client, localized, overlays } = app;
  new NIP46StatusNotifier(client.login.state, overlays, localized);
  tellSignerPage(client.login, overlays, localized);
  tellFullDevice(client.login.state, overlays, localized, {
    files: client.host.files,
    startAnew: () => location.reload(),
  });
  tellRefusal(client.login.state, overlays, localized);
  client.login.addObserver({
    onLoginSuccess: () => void signerCheck(app).catch(console.error),
    onCircleLost: (circle, reason) => void tellCircleLoss(circle, reason, app).catch(console.error),
  });
}
