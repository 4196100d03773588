import type { Signer } from '../../nostr/Signer.ts';
import type { CoreNeeds } from '../CoreNeeds.ts';

/** Who enters which circle, and with what. */
export interface CircleEntry {
  needs: CoreNeeds;
  signer: Signer;
  circleId: string;
  circleRelayUrl: string;
  /** 64 lower-case hexadecimal digits. */
  databaseKey: string;
}
