import type { ReactNode } from 'react';
import { inTime } from '../../platform/threads/inTime.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { focusTitle } from '../component/page/focusTitle.ts';

export type Transition = 'slide' | 'rise' | 'sheet' | 'fade' | 'none';

export interface PageEntry {
  readonly id: number;
  readonly page: ReactNode;
  readonly transition: Transition;
  /** The page below is removed as soon as this one covers it. */
  readonly isReplacing: boolean;
  /** The page is a sheet, or has been opened from one and lies in it. */
  readonly isInSheet: boolean;
  readonly onClosed: (result?: unknown) => void;
  /** Set once the page is on the screen. */
  element?: HTMLElement;
}

export const TRANSITION_MS = 300;
const EASING = 'cubic-bezier(.2, 0, 0, 1)';

/** Returns 1 where people read from left to right, and -1 where they read from right to left. */
export function readingDirection(): number {
  return document.documentElement.dir === 'rtl' ? -1 : 1;
}

const rising = () => [{ transform: 'translateY(100%)' }, { transform: 'none' }];

/** How a page appears. Only transform and opacity change: the browser animates these without the main thread. */
const entering: Record<Transition, () => Keyframe[]> = {
  slide: () => [{ transform: `translateX(${100 * readingDirection()}%)` }, { transform: 'none' }],
  rise: rising,
  sheet: rising,
  fade: () => [{ opacity: 0 }, { opacity: 1 }],
  none: () => [{ opacity: 1 }, { opacity: 1 }],
};

/** How the page below moves meanwhile. Below a sheet, the style sheet says how it ends. */
const makingRoom: Partial<Record<Transition, () => Keyframe[]>> = {
  slide: () => [
    { transform: 'none', opacity: 1 },
    { transform: `translateX(${-25 * readingDirection()}%)`, opacity: 0.9 },
  ],
  sheet: () => [{ offset: 0, translate: 'none', scale: 1 }],
};

/** Pages on top of each other. The first one stays. */
export class PageStack {
  readonly entries = new ValueNotifier<readonly PageEntry[]>([]);
  isMoving = false;
  private move: Promise<void> | undefined;
  private lastId = 0;

  get canPop(): boolean {
    return this.entries.value.length > 1;
  }

  /** Resolves with the result the page is closed with. */
  push<Result>(
    page: ReactNode,
    transition: Transition,
    isReplacing = false,
  ): Promise<Result | undefined> {
    return new Promise((resolve) => {
      const onClosed = resolve as PageEntry['onClosed'];
      const isInSheet =
        transition === 'sheet' ||
        (transition !== 'rise' && !isReplacing && this.entries.value.at(-1)?.isInSheet === true);
      const entry = { id: ++this.lastId, page, transition, isReplacing, isInSheet, onClosed };
      this.entries.value = [...this.entries.value, entry];
    });
  }

  /** Closes this page, also if another one covers it. Does nothing if it is closed already. */
  async close(entry: PageEntry, result?: unknown): Promise<void> {
    const { value: entries } = this.entries;
    if (entry === entries.at(-1)) await this.pop(result);
    else if (entries.includes(entry)) this.remove(entry, result);
  }

  async pop(result?: unknown): Promise<void> {
    const top = this.entries.value.at(-1);
    if (!top || !this.canPop || this.isMoving) return;
    for (const held of this.below(top)?.element?.getAnimations() ?? []) held.cancel();
    const animations = this.animate(top);
    for (const animation of animations) {
      animation.finish();
      animation.reverse();
    }
    await this.finishMove(animations, () => this.remove(top, result));
  }

  /** Waits until a page has closed, or has come back under the finger. Meanwhile no other one closes or hides what is below. */
  async finishMove(animations: Animation[], end: () => void): Promise<void> {
    this.isMoving = true;
    this.move = allFinished(animations);
    await this.move;
    this.isMoving = false;
    end();
  }

  /** Animates the opening of a page. The first page needs none. */
  async open(entry: PageEntry): Promise<void> {
    const covered = this.below(entry);
    if (!covered) return;
    const animations = this.animate(entry);
    await allFinished(animations);
    // This page may be closing, or another one. If the one below were hidden now, its animation would never finish.
    while (this.isMoving) await this.move;
    if (!this.entries.value.includes(entry)) return;
    if (entry.isReplacing && covered === this.below(entry)) this.removeWithSheet(covered);
    this.settle(entry, animations);
  }

  /** Animates a page and the one below it, from closed to open. */
  animate(entry: PageEntry, easing = EASING): Animation[] {
    const below = this.below(entry)?.element;
    uncover(below);
    const isStill =
      entry.transition === 'none' || matchMedia('(prefers-reduced-motion: reduce)').matches;
    const timing: KeyframeAnimationOptions = {
      duration: isStill ? 1 : TRANSITION_MS,
      easing,
      fill: 'both',
    };
    const moves = [
      entry.element?.animate(entering[entry.transition](), timing),
      below?.animate(makingRoom[entry.transition]?.() ?? [], timing),
    ];
    return moves.filter((animation) => animation !== undefined);
  }

  /**
   * Is called after opening. Hides the covered page, unless the upper one is a sheet or has faded in. Only now it becomes
   * inert: a browser works out the style of all that is in it anew, which would hold up the page that comes.
   */
  settle(entry: PageEntry, animations: Animation[]): void {
    for (const animation of animations) animation.cancel();
    const below = this.below(entry)?.element;
    below?.setAttribute('inert', '');
    if (!['fade', 'sheet'].includes(entry.transition)) below?.setAttribute('data-covered', '');
    if (entry.element) focusTitle(entry.element);
  }

  /** Removes a page that is replaced. If it lies in a sheet, the whole sheet goes with it. */
  private removeWithSheet(entry: PageEntry): void {
    const below = this.below(entry);
    this.remove(entry);
    if (entry.isInSheet && below?.isInSheet) this.removeWithSheet(below);
  }

  remove(entry: PageEntry, result?: unknown): void {
    const below = this.below(entry)?.element;
    const isTop = entry === this.entries.value.at(-1);
    for (const held of below?.getAnimations() ?? []) held.cancel();
    if (isTop) uncover(below);
    this.entries.value = this.entries.value.filter((other) => other !== entry);
    entry.onClosed(result);
  }

  private below(entry: PageEntry): PageEntry | undefined {
    return this.entries.value[this.entries.value.indexOf(entry) - 1];
  }
}

function uncover(page: HTMLElement | undefined): void {
  page?.removeAttribute('data-covered');
  page?.removeAttribute('inert');
}

/**
 * Waits until the animations have ended or were given up, but not for ever: while the browser draws nothing, as in a hidden
 * tab, none finishes.
 */
export async function allFinished(animations: Animation[]): Promise<void> {
  const finished = Promise.allSettled(animations.map((animation) => animation.finished));
  await inTime(finished, 2 * TRANSITION_MS);
}
