import { ValueNotifier } from '../../platform/ValueNotifier.ts';

/** Decides whose turn it is to use camera, microphone and loudspeaker. */
export class MediaTurn {
  /** From the first ring on. Until the call is over nothing else plays, records or looks. */
  readonly isCallOn = new ValueNotifier(false);
  private giveWay = () => {};

  constructor() {
    this.isCallOn.subscribe(() => {
      if (this.isCallOn.value) this.endTurn();
    });
  }

  /**
   * Whatever plays or records gives way to who comes now, and `giveWay` is called when the next one comes. False during
   * a call, which gives way to nobody.
   */
  take(giveWay: () => void): boolean {
    if (giveWay !== this.giveWay) this.endTurn();
    if (this.isCallOn.value) return false;
    this.giveWay = giveWay;
    return true;
  }

  private endTurn(): void {
    const { giveWay } = this;
    this.giveWay = () => {};
    giveWay();
  }
}
