/*
 * Draws JPEG photos on a canvas in the page and returns them as files, in the order of the widths
 * asked for and named by their index.
 */
import type { Page } from 'playwright';

export interface ChosenFile {
  name: string;
  mimeType: string;
  buffer: Buffer;
}

/** Makes photos of these widths, each in a colour of its own. */
export async function takePhotos(page: Page, widths: number[]): Promise<ChosenFile[]> {
  const photos = await page.evaluate(async (widths) => {
    const taken: string[] = [];
    for (const [i, width] of widths.entries()) {
      const height = width * 0.75;
      const canvas = new OffscreenCanvas(width, height);
      const context = canvas.getContext('2d');
      if (!context) throw new Error('There is nothing to draw on');
      // The hue moves on by 30 degrees a photo, so the thirteenth would have the first one's
      // colour again.
      context.fillStyle = `hsl(${i * 30} 80% 50%)`;
      context.fillRect(0, 0, width, height);
      // White that lets the colour through. The 3000 random spots give the photo detail, so that
      // it doesn't shrink to almost nothing as a JPEG.
      context.fillStyle = '#fff4';
      for (let spot = 0; spot < 3000; spot++)
        context.fillRect(Math.random() * width, Math.random() * height, 40, 40);
      const photo = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.92 });
      const reader = new FileReader();
      reader.readAsDataURL(photo);
      await new Promise((resolve) => reader.addEventListener('load', resolve));
      // Bytes cross from the page to the test as text: what follows the comma of the data URL is
      // the base64.
      taken.push(String(reader.result).split(',')[1] ?? '');
    }
    return taken;
  }, widths);
  return photos.map((base64, i) => ({
    name: `${i}.jpg`,
    mimeType: 'image/jpeg',
    buffer: Buffer.from(base64, 'base64'),
  }));
}
