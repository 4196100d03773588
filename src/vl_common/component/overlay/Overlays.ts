import type { ReactNode } from 'react';
import { ValueNotifier } from '../../../platform/ValueNotifier.ts';

/** Closes the overlay. The promise of `show` resolves with `result`. */
export type Close<Result> = (result?: Result) => void;

export interface ShownOverlay {
  readonly id: number;
  /** False while it leaves the screen. */
  readonly isOpen: boolean;
  readonly content: ReactNode;
  readonly close: () => void;
  /** To be called once it has left the screen. */
  readonly remove: () => void;
}

/** A short message, or the sign that something is being worked on. */
export interface HeadsUp {
  readonly kind: 'toast' | 'loading';
  readonly text?: string;
}

interface HeldTaps {
  readonly milliseconds: number;
  /** Without it, taps are held where the last one was. */
  readonly place?: Element | undefined;
}

/** In milliseconds: how soon people tap once more when nothing seems to happen. */
const SECOND_TAP = 700;
/** In milliseconds: for places where the second tap would do what people can't take back. It may come as late as that. */
export const LATEST_TAP = 1500;

/**
 * All that lies above the pages. Controllers get this object and show dialogs with it; `OverlaysView` draws them.
 * The navigator asks `closeTop` first when the phone's back is pressed.
 */
export class Overlays {
  readonly shown = new ValueNotifier<readonly ShownOverlay[]>([]);
  readonly headsUp = new ValueNotifier<HeadsUp | undefined>(undefined);
  /** The last place where taps are held. */
  readonly heldTaps = new ValueNotifier<HeldTaps>({ milliseconds: 0 });
  private readonly closers: (() => void)[] = [];
  private lastId = 0;

  /** Resolves with the value with which the overlay is closed: `undefined` if people made no choice. */
  show<Result>(draw: (close: Close<Result>) => ReactNode): Promise<Result | undefined> {
    const id = ++this.lastId;
    if (this.headsUp.value?.kind === 'toast') this.headsUp.value = undefined; // it would cover the question
    return new Promise((resolve) => {
      const close: Close<Result> = (result) => {
        forget();
        this.shown.value = this.shown.value.map((overlay) =>
          overlay.id === id ? { ...overlay, isOpen: false } : overlay,
        );
        resolve(result);
      };
      const forget = this.opened(() => close());
      const remove = () => {
        this.shown.value = this.shown.value.filter((overlay) => overlay.id !== id);
      };
      const overlay = { id, isOpen: true, content: draw(close), close: () => close(), remove };
      this.shown.value = [...this.shown.value, overlay];
    });
  }

  /** Notes something open that draws itself, like a menu at its button, until the returned function is called. */
  opened(close: () => void): () => void {
    this.closers.push(close);
    this.holdSecondTap();
    return () => {
      const index = this.closers.indexOf(close);
      if (index < 0) return;
      this.closers.splice(index, 1);
      this.holdSecondTap();
    };
  }

  /**
   * Is called when something new appears under the finger: whenever a page or an overlay opens or closes, and where another
   * button or row takes the place of the one that was tapped. For so many milliseconds a second tap there does nothing.
   * With `place` no tap on the place of that element does anything, whether there was a first one or not.
   */
  holdSecondTap(milliseconds = SECOND_TAP, place?: Element): void {
    this.heldTaps.value = { milliseconds, place };
  }

  get isAnyOpen(): boolean {
    return this.closers.length > 0;
  }

  /** Returns false if nothing was open: then the navigator closes the page. */
  closeTop(): boolean {
    const close = this.closers.at(-1);
    close?.();
    return close !== undefined;
  }

  /** To be called before a page opens from elsewhere, as with a tap on a notice: it would open below the overlays. */
  closeAll(): void {
    for (const close of this.closers.toReversed()) close();
  }
}
