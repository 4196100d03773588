import type PhotoSwipe from 'photoswipe';
import type { Pictures, ShownPicture } from '../files/Pictures.ts';
import type { ImageEntry } from './CommonImageGallery.tsx';
import { drawSharp } from './drawSharp.ts';

/**
 * Replaces `decode()` of an `<img>`, which PhotoSwipe calls: after it the browser keeps the photo at its full size for
 * minutes, twelve megabytes, while the screen needs a fraction. With `sync` the picture still appears without a gap.
 */
const WITHOUT_DECODING = { decoding: 'sync', decode: async () => {} };

type Content = NonNullable<PhotoSwipe['currSlide']>['content'];

interface SlidesNeeds {
  pictures: Pictures;
  texts: Record<'photo' | 'gone', string>;
  /** Returns nothing for the other pictures until their list is loaded. */
  imageAt: (index: number) => ImageEntry | undefined;
  /** The ids of messages that were deleted. */
  gone: ReadonlySet<string>;
  /** Resolves after the opening animation, in which a copy of the small picture grows. */
  opened: Promise<unknown>;
  onLoading: (isLoading: boolean) => void;
}

/** Brings each picture onto its slide, as sharp as people can see it, and takes it away with the slide. */
export function fillSlides(viewer: PhotoSwipe, needs: SlidesNeeds): void {
  const { pictures, texts, imageAt, gone, opened, onLoading } = needs;
  const shown = new Map<Content, ShownPicture>();
  /** The original pictures of slides that are drawn with fewer pixels. */
  const wholes = new Map<Content, HTMLImageElement>();

  viewer.on('contentLoad', (event) => {
    event.preventDefault();
    const small = event.content.placeholder?.element;
    if (small instanceof HTMLImageElement) Object.assign(small, WITHOUT_DECODING);
    void load(event.content);
  });
  viewer.on('contentLoadImage', (event) => event.preventDefault());
  viewer.on('contentAppend', (event) => {
    const { content } = event;
    if (!content.isImageContent()) return;
    event.preventDefault(); // or it would call `decode()`
    content.appendImage();
  });
  viewer.addFilter('contentErrorElement', (message, { index }) => {
    if (gone.has(imageAt(index)?.id ?? '')) message.textContent = texts.gone;
    return message;
  });
  viewer.on('change', tellLoading);
  viewer.on('change', sharpen);
  viewer.on('zoomPanUpdate', sharpen);
  viewer.on('contentDestroy', ({ content }) => leave(content));
  viewer.on('destroy', () => {
    for (const content of shown.keys()) leave(content);
  });

  /** Loads a picture. If that failed before, it is tried again when people come back to the slide. */
  async function load(content: Content): Promise<void> {
    const image = imageAt(content.index);
    if (!image || (shown.has(content) && !content.isError())) return;
    leave(content);
    content.state = 'loading';
    content.element ??= document.createElement('div'); // has its place and size until the picture is there
    try {
      if (gone.has(image.id)) throw new Error('The message was deleted');
      const picture = pictures.show({ ...image, isOpened: true });
      shown.set(content, picture);
      const whole = await open(await picture.address);
      const drawn = await drawSharp(whole, pictures);
      await opened;
      if (shown.get(content) === picture) {
        put(drawn ?? whole, whole, content);
        if (drawn && drawn.width < whole.naturalWidth) wholes.set(content, whole);
      }
    } catch {
      await opened;
      if (!viewer.isDestroying) content.onError();
    }
    tellLoading();
  }

  /** Shows all pixels of a picture when people zoom in, or turn their phone. */
  function sharpen(): void {
    const { content, width = 0, currZoomLevel = 1 } = viewer.currSlide ?? {};
    const whole = content && wholes.get(content);
    if (!whole || !(content.element instanceof HTMLCanvasElement)) return;
    const shownWidth = Math.floor(width * currZoomLevel * devicePixelRatio);
    if (shownWidth <= content.element.width) return;
    wholes.delete(content);
    put(whole, whole, content);
  }

  /**
   * Puts `element` in the place of what is on the slide, with the size of the whole picture. For that it uses inner
   * fields and methods of PhotoSwipe: a new version may change them.
   */
  function put(
    element: HTMLElement,
    { naturalWidth: width, naturalHeight: height }: HTMLImageElement,
    content: Content,
  ): void {
    const { slide } = content;
    element.className = 'pswp__img';
    element.role = 'img';
    element.ariaLabel = texts.photo;
    content.remove();
    Object.assign(content, { element, width, height });
    Object.assign(content.data, { width, height });
    if (slide && (slide.width !== width || slide.height !== height)) {
      Object.assign(slide, { width, height });
      slide.calculateSize();
      slide.zoomAndPanToInitial();
      slide.applyCurrentZoomPan();
    }
    content.onLoaded();
    if (slide?.heavyAppended) content.append();
    slide?.updateContentSize(true);
  }

  function leave(content: Content): void {
    shown.get(content)?.leave();
    shown.delete(content);
    wholes.delete(content);
    if (content.element instanceof HTMLCanvasElement) content.element.width = 0;
  }

  function tellLoading(): void {
    const { content } = viewer.currSlide ?? {};
    onLoading(!!content?.isLoading() && !content.data.msrc);
  }
}

function open(address: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = Object.assign(new Image(), WITHOUT_DECODING, { draggable: false });
    image.onload = () => resolve(image);
    image.onerror = reject;
    image.src = address;
  });
}
