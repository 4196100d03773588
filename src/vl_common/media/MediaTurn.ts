import { ValueNotifier } from '../../platform/ValueNotifier.ts';

/** Whose turn it is to use camera, microphone and loudspeaker. */
export class MediaTurn {
  /** From the first ring on. Until the call is over nothing else plays, records or looks. */
  readonly isCallOn = new ValueNotifier(false);
}
