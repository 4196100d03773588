import type { Page } from 'playwright';

/** Has the page's camera see this picture from now on, a bit away. */
export async function holdBeforeCamera(page: Page, picture: Buffer): Promise<void> {
  await page.evaluate(
    async (address) => {
      const image = new Image();
      image.src = address;
      await image.decode();
      const canvas = Object.assign(document.createElement('canvas'), { width: 1280, height: 720 });
      const draw = () => canvas.getContext('2d')?.drawImage(image, 400, 100, 500, 500);
      setInterval(draw, 100);
      navigator.mediaDevices.getUserMedia = async () => canvas.captureStream();
    },
    `data:image/png;base64,${picture.toString('base64')}`,
  );
}
