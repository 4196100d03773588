/** A circle is served by a relay, or by the phones nearby. */
export const CircleType = { relay: 'relay', meshchat: 'meshchat' } as const;
export type CircleType = (typeof CircleType)[keyof typeof CircleType];

/** One of the circles of an account. Never changed, only replaced. */
export interface Circle {
  readonly id: string;
  readonly name: string;
  readonly relayUrl: string;
  readonly type: CircleType;
}
