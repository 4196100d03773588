import type { CallMedia } from '../../../platform/CallLine.ts';
import { type RecordWith, recordType } from '../../common/database/recordType.ts';

/** What has become of a call. Stored by these numbers. */
export const CallMessageState = {
  /** The call has begun, or neither of the two could begin it. */
  disconnect: 1,
  /** The phone still rings. */
  offer: 2,
  answer: 3,
  reject: 4,
  /** Nobody has answered, as far as this device knows. */
  timeout: 5,
  /** The caller has given up, or one of the two has hung up. */
  cancel: 6,
  inCalling: 7,
} as const;
export type CallMessageState = (typeof CallMessageState)[keyof typeof CallMessageState];

/** A call that is not over. It outlives the app, and is a line in the chat afterwards. */
export const CallMessage = recordType('CallMessage', 'offerId', {
  offerId: 'text',
  privateGroupId: 'text',
  /** Who has called. */
  sender: 'text',
  /** In seconds, by the caller's clock. */
  startTime: 'integer',
  /** A `CallMessageState`. */
  state: 'integer',
  /** A `CallMedia`. */
  media: 'text',
});
export type CallMessage = RecordWith<typeof CallMessage.fields>;

/** What the line in the chat tells. Its words are found when it is drawn. */
export interface CallOutcome {
  readonly state: CallMessageState;
  /** In milliseconds. None when the two have not heard each other, or both apps were closed in the middle. */
  readonly duration?: number;
  readonly media: CallMedia;
}

/** How the line is stored. */
export const callContent = {
  write({ state, duration, media }: CallOutcome): string {
    return JSON.stringify({ state, duration, media });
  },

  /** Returns nothing for other texts. */
  read(content: string): CallOutcome | undefined {
    try {
      const { state, duration, media } = JSON.parse(content);
      return media === 'audio' || media === 'video' ? { state, duration, media } : undefined;
    } catch {
      return undefined;
    }
  },
};
