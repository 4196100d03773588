import type { ReactNode } from 'react';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { KnPlatformStyle } from '../../vl_theme/KnPlatformStyle.ts';
import type { Overlays } from '../component/overlay/Overlays.ts';
import { PageStack, type Transition } from './PageStack.ts';

/**
 * `opacity` leaves the page below visible. `present` rises from below: on an iPhone as a sheet, which holds all pages that
 * are opened from it. `fullscreenDialog` covers the whole screen there, too.
 */
export type VLPushPageType =
  'slideToLeft' | 'noAnimation' | 'opacity' | 'present' | 'fullscreenDialog';

const transitions: Record<VLPushPageType, Transition> = {
  slideToLeft: 'slide',
  noAnimation: 'none',
  opacity: 'fade',
  present: 'rise',
  fullscreenDialog: 'rise',
};

/** Opens and closes the pages of the app. There is one, in `VLApp`. */
export class VLNavigator {
  readonly stack = new PageStack();
  /** Stands above all pages while there is one, like the bar of a running call. */
  readonly banner = new ValueNotifier<ReactNode>(undefined);
  /** A second quick step back waits here until the first one has closed its page. */
  private stepsBack: Promise<unknown> = Promise.resolve();

  constructor(private readonly overlays: Overlays) {
    this.stack.entries.subscribe(() => overlays.holdSecondTap());
  }

  /** Resolves with the value with which the page is closed. */
  pushPage<Result>(
    page: ReactNode,
    type: VLPushPageType = 'slideToLeft',
  ): Promise<Result | undefined> {
    const isSheet = type === 'present' && !KnPlatformStyle.isMaterial;
    return this.open(page, isSheet ? 'sheet' : transitions[type]);
  }

  /** Replaces the page on top, as soon as the new one covers it. The first page is never replaced. */
  pushReplacement<Result>(page: ReactNode): Promise<Result | undefined> {
    return this.open(page, transitions.slideToLeft, this.stack.canPop);
  }

  private open<Result>(
    page: ReactNode,
    transition: Transition,
    replacesTop = false,
  ): Promise<Result | undefined> {
    closeKeyboard();
    return this.stack.push(page, transition, replacesTop);
  }

  /**
   * Returns a function that tells whether people are still on the page that is on top now. Ask it before you open a page
   * after something that may take long: nothing may cover what they do by then.
   */
  markPlace(): () => boolean {
    const { stack } = this;
    const place = stack.entries.value.at(-1);
    return () => !stack.isMoving && stack.entries.value.at(-1) === place;
  }

  /** Closes the page on top. Returns false if it is the first one, which stays. */
  async pop(result?: unknown): Promise<boolean> {
    closeKeyboard();
    if (!this.stack.canPop) return false;
    await this.stack.pop(result);
    return true;
  }

  async popToRoot(): Promise<void> {
    this.closeCovered();
    await this.pop();
  }

  /** Removes all pages but the first and the one on top. */
  closeCovered(): void {
    for (const covered of this.stack.entries.value.slice(1, -1)) this.stack.remove(covered);
  }

  /** For the phone's back button: closes an open menu or dialog, or else the page. Returns false if there is none. */
  goBack(): boolean {
    if (!this.overlays.isAnyOpen && !this.stack.canPop) return false;
    this.stepsBack = this.stepsBack.finally(() => this.overlays.closeTop() || this.pop());
    return true;
  }
}

function closeKeyboard(): void {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
}
