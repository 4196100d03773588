import type { PictureSource } from '../files/Pictures.ts';
import type { VLApp } from '../VLApp.ts';

export interface ImageEntry extends PictureSource {
  /** The id of the message with the picture. */
  id: string;
}

export interface Gallery {
  /** The picture with which the gallery opens. */
  image: ImageEntry;
  /** Returns all pictures to swipe through, the first one included. The newest comes first. */
  loadImageList?: () => Promise<readonly ImageEntry[]>;
  /** Returns the small copy of a picture on the page. The picture grows out of it, and shrinks back into it. */
  thumbnailOf: (image: ImageEntry) => HTMLImageElement | null;
}

export const CommonImageGallery = {
  /** Shows pictures on the whole screen, with a swipe from one to the next. Resolves when the gallery is closed. */
  async show({ overlays }: VLApp, gallery: Gallery): Promise<void> {
    const { ImageGallery } = await import('./ImageGallery.tsx');
    await overlays.show((close) => <ImageGallery {...gallery} close={close} />);
  },
};
