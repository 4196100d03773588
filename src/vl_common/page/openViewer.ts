import PhotoSwipe, { type SlideData } from 'photoswipe';
import 'photoswipe/style.css';
import type { Pictures, ShownPicture } from '../files/Pictures.ts';
import type { Gallery, ImageEntry } from './CommonImageGallery.tsx';

const MOVE_MS = 120;
const ZOOM_MS = 150;
const DOUBLE_CLICK_MS = 300;
/** In pixels. */
const SPACE_BETWEEN = 50;

/** How the file of a picture begins that may be more than one: GIF, and what WebP and PNG have made of it. */
const MOVING = /^(GIF8|RIFF.{1,4}WEBPVP8X|.PNG.*acTL)/s;
/** In bytes. */
const BEGINNING = 64;
/**
 * For an `<img>`, so that nobody calls its `decode()`: it has the browser keep a photo at its full size for minutes,
 * twelve megabytes, while the screen needs a fraction. Drawn at once, it takes another one's place without a gap.
 */
const WITHOUT_DECODING = { decoding: 'sync', decode: async () => {} };

type Content = NonNullable<PhotoSwipe['currSlide']>['content'];

interface ViewerNeeds {
  pictures: Pictures;
  texts: Record<'photo' | 'failed' | 'gone' | 'close' | 'newer' | 'older', string>;
  onLoading: (isLoading: boolean) => void;
  /** The fingers have closed it. */
  onClose: () => void;
}

export interface Viewer {
  /** The one that people see. */
  image(): ImageEntry | undefined;
  /** Whoever deletes a message takes its picture back, also while somebody looks at it. */
  forget(messageIds: ReadonlySet<string>): void;
  /** For a menu that opens under the finger, and hears of it in place of the pictures. */
  letGo(): void;
  turn(to: 'older' | 'newer'): void;
  close(): void;
  /** At once, and for good. */
  end(): void;
}

/** The pictures under the fingers: swipes, two fingers, taps and the way back. */
export function openViewer(place: HTMLElement, gallery: Gallery, needs: ViewerNeeds): Viewer {
  const { pictures, texts, onLoading, onClose } = needs;
  let images: readonly ImageEntry[] = [gallery.image];
  const gone = new Set<string>();
  const shown = new Map<Content, ShownPicture>();
  /** Those that have more pixels than are on the screen. */
  const larger = new Map<Content, HTMLImageElement>();
  let pointerId = 0;
  let secondClick: ReturnType<typeof setTimeout> | undefined;

  const viewer = new PhotoSwipe({
    dataSource: [growingOut(gallery.image)],
    appendToEl: place,
    loop: false,
    preload: [1, 1],
    spacing: SPACE_BETWEEN / window.innerWidth,
    bgOpacity: 1,
    showAnimationDuration: MOVE_MS,
    hideAnimationDuration: MOVE_MS,
    secondaryZoomLevel: ({ fit }) => fit * 2,
    maxZoomLevel: ({ fit }) => fit * 3,
    pinchToClose: false,
    tapAction: 'close',
    doubleTapAction: zoom,
    imageClickAction: click,
    zoom: false,
    counter: false,
    // Whoever draws the place around it cares for these.
    escKey: false,
    arrowKeys: false,
    trapFocus: false,
    returnFocus: false,
    closeTitle: texts.close,
    arrowPrevTitle: texts.older,
    arrowNextTitle: texts.newer,
    errorMsg: texts.failed,
  });
  const opened = new Promise((resolve) => viewer.on('openingAnimationEnd', resolve));

  viewer.addFilter('contentErrorElement', (message, { index }) => {
    const image = images[index];
    if (image && gone.has(image.id)) message.textContent = texts.gone;
    return message;
  });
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
  viewer.on('contentDestroy', ({ content }) => leave(content));
  viewer.on('change', tellLoading);
  viewer.on('change', sharpen);
  viewer.on('zoomPanUpdate', sharpen);
  viewer.on('verticalDrag', (event) => {
    const middle = viewer.currSlide?.bounds.center.y ?? 0;
    if (event.panY < middle) event.preventDefault(); // only downwards
  });
  viewer.on('pointerDown', ({ originalEvent }) => {
    pointerId = originalEvent.pointerId;
  });
  viewer.on('close', onClose);
  viewer.on('destroy', () => {
    clearTimeout(secondClick);
    for (const content of shown.keys()) leave(content);
  });
  viewer.init();
  viewer.element?.removeAttribute('role'); // a dialog in a dialog, which nobody could name
  addOthers().catch(console.error); // then there is the one that people have tapped

  /** Once its size is known, each goes back to its small copy while that is on the screen. */
  function slideOf(image: ImageEntry): SlideData {
    return {
      type: 'image',
      thumbCropped: true,
      get element() {
        const thumbnail = this.width ? gallery.thumbnailOf(image) : undefined;
        const { top = 0, bottom = 0 } = thumbnail?.getBoundingClientRect() ?? {};
        return thumbnail && bottom > 0 && top < window.innerHeight ? thumbnail : undefined;
      },
    };
  }

  function growingOut(image: ImageEntry): SlideData {
    const { naturalWidth: width, naturalHeight: height, src } = gallery.thumbnailOf(image) ?? {};
    return Object.assign(slideOf(image), { width, height, msrc: src });
  }

  /** The other pictures come while the first one grows: in a long chat it takes a moment to find them. */
  async function addOthers(): Promise<void> {
    const all = (await gallery.loadImageList?.())?.toReversed() ?? []; // the newest is on the right
    await opened;
    const index = all.findIndex(({ id }) => id === gallery.image.id);
    const { currSlide: slide, mainScroll } = viewer;
    if (index < 0 || !slide || viewer.isDestroying) return;
    images = all;
    viewer.options.dataSource = all.map(slideOf).with(index, slide.data);
    for (const one of [slide, slide.content]) one.index = index;
    viewer.currIndex = index;
    viewer.potentialIndex = index;
    const [older, , newer] = mainScroll.itemHolders;
    if (older) viewer.setContent(older, index - 1);
    if (newer) viewer.setContent(newer, index + 1);
    viewer.contentLoader.updateLazy();
    viewer.dispatch('change');
  }

  /** Again when it failed, and people come back to it. */
  async function load(content: Content): Promise<void> {
    const image = images[content.index];
    if (!image || (shown.has(content) && !content.isError())) return;
    leave(content);
    content.state = 'loading';
    content.element ??= document.createElement('div'); // has its place and size until the picture is there
    try {
      if (gone.has(image.id)) throw new Error('The message was deleted');
      const picture = pictures.show(image);
      shown.set(content, picture);
      const look = { className: 'pswp__img', alt: texts.photo, draggable: false };
      const whole = Object.assign(new Image(), look, WITHOUT_DECODING);
      await open(whole, await picture.address);
      const canvas = await draw(whole);
      await opened; // until then a copy of the small one grows
      if (shown.get(content) === picture) {
        put(canvas ?? whole, whole, content);
        if (canvas && canvas.width < whole.naturalWidth) larger.set(content, whole);
      }
    } catch {
      await opened;
      if (!viewer.isDestroying) content.onError();
    }
    tellLoading();
  }

  /**
   * As sharp as the screen. What an `<img>` has shown the browser keeps for minutes, while a canvas goes with its
   * slide. Nothing for a picture that moves.
   */
  async function draw({ src, naturalWidth, naturalHeight }: HTMLImageElement) {
    const { innerWidth, innerHeight, devicePixelRatio } = window;
    const fit = Math.min(innerWidth / naturalWidth, innerHeight / naturalHeight);
    const file = await (await fetch(src)).blob();
    if (MOVING.test(await file.slice(0, BEGINNING).text())) return undefined;
    const bitmap = await pictures.draw(file, Math.min(1, fit * devicePixelRatio));
    const { width, height } = bitmap;
    const look = { className: 'pswp__img', role: 'img', ariaLabel: texts.photo };
    const canvas = Object.assign(document.createElement('canvas'), { ...look, width, height });
    canvas.getContext('bitmaprenderer')?.transferFromImageBitmap(bitmap);
    return canvas;
  }

  /** For people who look closer, or have turned their phone. */
  function sharpen(): void {
    const { content, width = 0, currZoomLevel = 1 } = viewer.currSlide ?? {};
    const whole = content && larger.get(content);
    if (!whole || !(content.element instanceof HTMLCanvasElement)) return;
    const shownWidth = Math.floor(width * currZoomLevel * devicePixelRatio);
    if (shownWidth <= content.element.width) return;
    larger.delete(content);
    put(whole, whole, content);
  }

  function put(element: HTMLElement, whole: HTMLImageElement, content: Content): void {
    const { naturalWidth: width, naturalHeight: height } = whole;
    const { slide } = content;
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
    larger.delete(content);
    if (content.element instanceof HTMLCanvasElement) content.element.width = 0;
  }

  function tellLoading(): void {
    const { content } = viewer.currSlide ?? {};
    onLoading(!!content?.isLoading() && !content.data.msrc);
  }

  function zoom(point: { x: number; y: number }): void {
    const slide = viewer.currSlide;
    if (!slide) return;
    const { fit, secondary } = slide.zoomLevels;
    slide.zoomTo(slide.currZoomLevel === fit ? secondary : fit, point, ZOOM_MS);
  }

  /** With a mouse as with a finger. */
  function click(point: { x: number; y: number }): void {
    const isSecond = secondClick !== undefined;
    clearTimeout(secondClick);
    secondClick = undefined;
    if (isSecond) zoom(point);
    else
      secondClick = setTimeout(() => {
        secondClick = undefined;
        viewer.close();
      }, DOUBLE_CLICK_MS);
  }

  return {
    image() {
      const image = images[viewer.currIndex];
      return image && !gone.has(image.id) ? image : undefined;
    },
    forget(messageIds) {
      for (const [index, image] of images.entries()) {
        if (!messageIds.has(image.id)) continue;
        gone.add(image.id);
        viewer.refreshSlideContent(index);
      }
    },
    letGo() {
      viewer.scrollWrap?.dispatchEvent(new PointerEvent('pointercancel', { pointerId }));
    },
    turn: (to) => (to === 'older' ? viewer.prev() : viewer.next()),
    close: () => viewer.close(),
    end() {
      // The viewer cannot end while it opens, and would listen for ever.
      void opened.then(() => viewer.destroy());
    },
  };
}

function open(element: HTMLImageElement, address: string): Promise<unknown> {
  return new Promise((resolve, reject) => {
    element.onload = resolve;
    element.onerror = reject;
    element.src = address;
  });
}
