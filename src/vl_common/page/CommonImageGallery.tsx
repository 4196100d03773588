import type { PictureSource } from '../files/Pictures.ts';
import type { VLApp } from '../VLApp.ts';

export interface ImageEntry extends PictureSource {
  /** The message's that it came with. */
  id: string;
}

export interface Gallery {
  /** The picture with which the gallery opens. */
  image: ImageEntry;
  /** What people find beside it, and itself: the newest first. */
  loadImageList?: () => Promise<readonly ImageEntry[]>;
  /** Where a picture stands on the page: it grows from there, and goes back. */
  thumbnailOf: (image: ImageEntry) => HTMLImageElement | null;
}

export const CommonImageGallery = {
  /** Pictures on the whole screen, from one to the next with a finger. Resolves when people are back. */
  async show({ overlays }: VLApp, gallery: Gallery): Promise<void> {
    const { ImageGallery } = await import('./ImageGallery.tsx');
    await overlays.show((close) => <ImageGallery {...gallery} close={close} />);
  },
};
