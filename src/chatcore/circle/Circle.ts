import { asObject, asText } from '../../nostr/checked.ts';
import type { CircleISAR } from './CircleISAR.ts';

export const CircleType = {
  relay: 0,
  /** People nearby, over Bluetooth. */
  meshchat: 1,
} as const;
export type CircleType = (typeof CircleType)[keyof typeof CircleType];

export const CircleCategory = {
  custom: 0,
  /** Lives on the operator's servers. */
  paid: 1,
} as const;
export type CircleCategory = (typeof CircleCategory)[keyof typeof CircleCategory];

/** One of the circles of an account. Never changed, only replaced. */
export interface Circle {
  readonly id: string;
  readonly name: string;
  readonly relayUrl: string;
  readonly type: CircleType;
  readonly category: CircleCategory;
  readonly ownerPubkey?: string | undefined;
  /** The one it was joined with. */
  readonly invitationCode?: string | undefined;
}

export const Circle = {
  /** A new one, unless `values` say otherwise. */
  from(values: Partial<Circle> & Pick<Circle, 'name' | 'relayUrl'>): Circle {
    const { relay } = CircleType;
    const { custom } = CircleCategory;
    return { id: crypto.randomUUID(), type: relay, category: custom, ...values };
  },

  fromISAR({ circleId, name, relayUrl, invitationCode, ...row }: CircleISAR): Circle {
    return {
      id: circleId,
      name,
      relayUrl,
      type: row.typeValue === CircleType.meshchat ? CircleType.meshchat : CircleType.relay,
      category: row.category === CircleCategory.paid ? CircleCategory.paid : CircleCategory.custom,
      ownerPubkey: row.pubkey || undefined,
      invitationCode,
    };
  },

  toISAR({ id, name, relayUrl, type, category, ownerPubkey, invitationCode }: Circle): CircleISAR {
    const pubkey = ownerPubkey ?? '';
    return { pubkey, circleId: id, name, relayUrl, typeValue: type, invitationCode, category };
  },

  /** As accounts kept their circles before each had a record of its own. */
  fromJson(json: unknown): Circle {
    const { id, name, relayUrl, type, ownerPubkey } = asObject(json);
    return Circle.from({
      id: asText(id),
      name: asText(name),
      relayUrl: asText(relayUrl),
      type: type === 'meshchat' ? CircleType.meshchat : CircleType.relay,
      ownerPubkey: typeof ownerPubkey === 'string' ? ownerPubkey : undefined,
    });
  },
};
