import { KnAlertAction } from '../../vl_common/component/overlay/KnAlertAction.tsx';
import { KnAlertDialog } from '../../vl_common/component/overlay/KnAlertDialog.tsx';
import type { VLApp } from '../../vl_common/VLApp.ts';

/** Says which of the chosen files are not sent, until people have read it. `text` names a sentence with their number. */
export function tellUnsent(text: string, files: readonly Blob[], app: VLApp): void {
  if (!files.length) return;
  const title = app.localized.text(text, { count: String(files.length) });
  const names = files.map((file) => (file instanceof File ? file.name : ''));
  void KnAlertDialog.show(app.overlays, [KnAlertAction.ok], { title, content: names.join('\n') });
}
