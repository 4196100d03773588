import { ValueNotifier } from '../../platform/ValueNotifier.ts';

/** Decides whose turn it is to use camera, microphone and loudspeaker. */
export class MediaTurn {
  /** True from the first ring until the call is over. Meanwhile nothing else may play, record or use the camera. */
  readonly isCallOn = new ValueNotifier(false);
  private giveWay = () => {};

  constructor() {
    this.isCallOn.subscribe(() => {
      if (this.isCallOn.value) this.endTurn();
    });
  }

  /**
   * Stops what plays or records now. `giveWay` is called when something else begins. Returns false during a call, which
   * is never stopped.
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
