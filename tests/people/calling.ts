import type { BrowserContext, Page } from 'playwright';
import { expect } from './people.ts';

/** Taps a button. Of several with that name it is the one on top. */
export async function tap(page: Page, name: string | RegExp): Promise<void> {
  await page.getByRole('button', { name, exact: true }).last().click();
}

/** Calls somebody, who answers. Resolves when both have talked for a second. */
export async function call(
  caller: Page,
  called: Page,
  kind: 'Voice call' | 'Video call' = 'Video call',
): Promise<void> {
  await tap(caller, kind);
  await tap(called, 'Accept');
  for (const page of [caller, called])
    await expect(page.getByRole('dialog').getByText(/^00:\d\d$/)).toBeVisible();
}

/** Lets `isMicrophoneOn` see what the app does with this phone. */
export async function watchMicrophone(phone: BrowserContext): Promise<void> {
  await phone.addInitScript(() => {
    const opened: MediaStreamTrack[] = [];
    const { mediaDevices } = navigator;
    if (!mediaDevices) return; // an empty page
    const open = mediaDevices.getUserMedia.bind(mediaDevices);
    mediaDevices.getUserMedia = async (wanted) => {
      const stream = await open(wanted);
      opened.push(...stream.getAudioTracks());
      return stream;
    };
    const isOn = () => opened.some(({ readyState }) => readyState === 'live');
    Object.assign(globalThis, { isMicrophoneOn: isOn });
  });
}

export function isMicrophoneOn(page: Page): Promise<boolean> {
  return page.evaluate('isMicrophoneOn()');
}
