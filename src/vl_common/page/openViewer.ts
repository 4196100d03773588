import PhotoSwipe, { type SlideData } from 'photoswipe';
import 'photoswipe/style.css';
import type { Pictures } from '../files/Pictures.ts';
import type { Gallery, ImageEntry } from './CommonImageGallery.tsx';
import { fillSlides } from './fillSlides.ts';

const MOVE_MS = 120;
const ZOOM_MS = 150;
const DOUBLE_CLICK_MS = 300;
/** In pixels. */
const SPACE_BETWEEN = 50;

interface ViewerNeeds {
  pictures: Pictures;
  texts: Record<'photo' | 'failed' | 'gone' | 'close' | 'newer' | 'older', string>;
  onLoading: (isLoading: boolean) => void;
  /** Is called when a tap or a swipe has closed the viewer. */
  onClose: () => void;
}

export interface Viewer {
  /** Returns the picture on the screen. */
  image(): ImageEntry | undefined;
  /** Removes the pictures of deleted messages, also the one on the screen. */
  forget(messageIds: ReadonlySet<string>): void;
  /** Is called when a menu opens under the finger: from then on the finger moves no picture. */
  letGo(): void;
  turn(to: 'older' | 'newer'): void;
  close(): void;
  /** Removes the viewer, without an animation. */
  end(): void;
}

/** Shows pictures that people swipe, zoom and close with their fingers. */
export function openViewer(place: HTMLElement, gallery: Gallery, needs: ViewerNeeds): Viewer {
  const { pictures, texts, onLoading, onClose } = needs;
  let images: readonly ImageEntry[] = [gallery.image];
  const gone = new Set<string>();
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
    // `ImageGallery` takes care of keys and focus.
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

  fillSlides(viewer, {
    pictures,
    texts,
    imageAt: (index) => images[index],
    gone,
    opened,
    onLoading,
  });
  viewer.on('verticalDrag', (event) => {
    const middle = viewer.currSlide?.bounds.center.y ?? 0;
    if (event.panY < middle) event.preventDefault(); // only downwards
  });
  viewer.on('pointerDown', ({ originalEvent }) => {
    pointerId = originalEvent.pointerId;
  });
  viewer.on('close', onClose);
  viewer.on('destroy', () => clearTimeout(secondClick));
  viewer.init();
  viewer.element?.removeAttribute('role'); // a dialog in a dialog, which nobody could name
  addOthers().catch(console.error); // only the tapped picture is shown then

  /** A picture shrinks back into its small copy if its size is known and the copy is on the screen. */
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

  /** Adds the other pictures while the first one grows: in a long chat it takes a moment to find them. */
  async function addOthers(): Promise<void> {
    const all = (await gallery.loadImageList?.())?.toReversed() ?? []; // the newest is on the right
    await opened;
    const index = all.findIndex(({ id }) => id === gallery.image.id);
    const { currSlide: slide, mainScroll } = viewer;
    if (index < 0 || !slide || viewer.isDestroying) return;
    images = all;
    // From here on these are inner fields and methods of PhotoSwipe: a new version may change them.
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

  function zoom(point: { x: number; y: number }): void {
    const slide = viewer.currSlide;
    if (!slide) return;
    const { fit, secondary } = slide.zoomLevels;
    slide.zoomTo(slide.currZoomLevel === fit ? secondary : fit, point, ZOOM_MS);
  }

  /** A click closes the viewer and a double click zooms, like the taps of a finger. */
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
      // If the viewer were destroyed while it opens, its event listeners would stay.
      void opened.then(() => viewer.destroy());
    },
  };
}
