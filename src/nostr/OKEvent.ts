/** What became of an event that was sent: a relay's answer, or why there is none. */
export interface OKEvent {
  eventId: string;
  status: boolean;
  message: string;
  /** No relay has answered, but one may have the event. */
  isUnanswered?: true;
  /** A relay has refused the event. `message` is the relay's own text. */
  isRefusal?: true;
}
