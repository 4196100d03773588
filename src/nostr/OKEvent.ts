/** What became of an event that was sent: a relay's answer, or why there is none. */
export interface OKEvent {
  eventId: string;
  status: boolean;
  message: string;
  /** No relay has said anything: one may have the event all the same. */
  isUnanswered?: true;
  /** A relay has said no: the message is in its own words. */
  isRefusal?: true;
}
