import { expect } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { ChatType } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import { put } from '../../chatcore/common/database/recordType.ts';
import {
  ChatSessionModelISAR,
  getDefaultSession,
} from '../../vl_common/hub/ChatSessionModelISAR.ts';
import { ChatDraftManager } from './ChatDraftManager.ts';
import { VoiceDraftISAR } from './VoiceDraftISAR.ts';

test('a voice that waits goes with its chat', async ({ ann }) => {
  const { circle } = ann.core;
  const { database } = circle;
  const voiceIn = (chatId: string) => ({
    chatId,
    file: new Uint8Array(),
    mimeType: 'audio/mp4',
    seconds: 7,
  });
  const chat = getDefaultSession(ChatType.private, 'here', ann.signer.publicKey);
  await database.write(
    put(VoiceDraftISAR, voiceIn('here'), voiceIn('deleted')),
    put(ChatSessionModelISAR, chat),
  );
  await new ChatDraftManager(circle, ann.client.hub).setup();
  expect(await database.find(VoiceDraftISAR)).toMatchObject([{ chatId: 'here' }]);
});
