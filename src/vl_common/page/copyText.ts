import { CommonToast } from '../component/overlay/CommonToast.ts';
import type { VLApp } from '../VLApp.ts';

/** Copies a text to the clipboard, and tells the user. */
export async function copyText(
  { overlays, localized }: Pick<VLApp, 'overlays' | 'localized'>,
  text: string,
): Promise<void> {
  await navigator.clipboard.writeText(text);
  CommonToast.show(overlays, localized.text('vl_common.copied_to_clipboard'));
}
