import type { OpenCircle } from '../../chatcore/circle/OpenCircle.ts';
import { put, remove } from '../../chatcore/common/database/recordType.ts';
import type { Write } from '../../platform/SqlStore.ts';
import { ChatSessionModelISAR } from '../../vl_common/hub/ChatSessionModelISAR.ts';
import type { VLChatBinding } from '../../vl_common/hub/VLChatBinding.ts';
import { ChatDraftISAR } from './ChatDraftISAR.ts';
import { VoiceDraftISAR } from './VoiceDraftISAR.ts';

const HAS_NO_CHAT = 'WHERE chatId NOT IN (SELECT chatId FROM ChatSessionModelISAR)';

/** Keeps unsent texts: while a chat is open in a store of their own, afterwards with the chat's row. */
export class ChatDraftManager {
  constructor(
    private readonly circle: OpenCircle,
    private readonly hub: VLChatBinding,
  ) {}

  /** Moves what was being typed when the app ended to the rows of the chats. Voices of deleted chats are deleted, too. */
  async setup(): Promise<void> {
    const { database } = this.circle;
    const drafts = await database.find(ChatDraftISAR);
    for (const { chatId, text } of drafts) await this.updateSessionDraft(chatId, text);
    await database.write(remove(VoiceDraftISAR, HAS_NO_CHAT));
  }

  /** Returns the draft that the chat's row does not have yet. */
  async getTempDraft(chatId: string): Promise<string | undefined> {
    const [draft] = await this.circle.database.find(ChatDraftISAR, 'WHERE chatId = ?', [chatId]);
    return draft?.text;
  }

  /** Returns what somebody has written in a chat, whether it is open or not. The row is read at once: it may be going. */
  async getDraft(chatId: string): Promise<string> {
    const [kept, row] = await Promise.all([
      this.getTempDraft(chatId),
      this.hub.sessions?.getSessionModel(chatId),
    ]);
    return kept ?? row?.draft ?? '';
  }

  /** Saves a draft within a moment, also while people go on typing. */
  updateTempDraft(chatId: string, text: string): void {
    this.circle.database.saveToDB(ChatDraftISAR, { chatId, text });
  }

  /** Returns the same change for a transaction with others. */
  writeForTempDraft(chatId: string, text: string): Write {
    return put(ChatDraftISAR, { chatId, text });
  }

  /** Moves a draft to the row of its chat. It leaves its own store only when the row is on the disk. */
  async updateSessionDraft(chatId: string, text: string): Promise<void> {
    const { database } = this.circle;
    await this.hub.sessions?.updateDraft(chatId, text);
    const [row] = await database.find(ChatSessionModelISAR, 'WHERE chatId = ?', [chatId]);
    if (!row || (row.draft ?? '') !== text) return;
    await database.flush();
    const isThis = 'WHERE chatId = ? AND text = ?'; // somebody may be back and typing
    await database.write(remove(ChatDraftISAR, isThis, [chatId, text]));
  }
}
