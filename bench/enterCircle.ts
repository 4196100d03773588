/*
 * Starts a chat core for a measurement, under one fixed database key and with a random circle id
 * unless the caller passes one.
 */
import type { Client } from '../src/app/Client.ts';
import { ChatCoreManager } from '../src/chatcore/ChatCoreManager.ts';
import type { Signer } from '../src/nostr/Signer.ts';

export const DATABASE_KEY = 'a1'.repeat(32);

/** Enters a new circle, whose database is empty. */
export function enterCircle(
  { needs, callBacks }: Pick<Client, 'needs' | 'callBacks'>,
  signer: Signer,
  circleRelayUrl: string,
  circleId: string = crypto.randomUUID(),
): Promise<ChatCoreManager> {
  // Spread in after the client's call-backs, so these empty functions take the place of its
  // `stay`.
  const stay = { relayConnectCallBack() {}, tenantInfoCallBack() {}, circleLostCallBack() {} };
  return ChatCoreManager.initChatCoreWithConfig({
    needs,
    callBacks: { ...callBacks, stay },
    signer,
    circleId,
    circleRelayUrl,
    databaseKey: DATABASE_KEY,
  });
}
