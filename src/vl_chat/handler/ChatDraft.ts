import type { Write } from '../../platform/SqlStore.ts';
import type { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { ChatDraftManager } from '../drafts/ChatDraftManager.ts';
import type { ChatMentionHandler } from './ChatMentionHandler.ts';
import type { ChatParts } from './ChatParts.ts';

interface UnsentText {
  readonly text: string;
  isBeingStored: boolean;
}

/** Sends a text, and returns whether it is stored. What `alongside` returns reaches the disk together with it. */
type SendText = (text: string, alongside: () => Write[]) => Promise<boolean>;

/**
 * What somebody has written in one conversation and is not stored as a message yet: the text in the field, after those that
 * have left it and are still being signed. Whatever happens, a text is a draft or a message on the disk.
 */
export class ChatDraft {
  private readonly drafts: ChatDraftManager;
  private readonly underWay = new Set<UnsentText>();
  private isClosed = false;

  constructor(
    private readonly chat: Pick<ChatParts, 'app' | 'core' | 'session'>,
    private readonly mentionHandler: ChatMentionHandler,
    private readonly inputController: ValueNotifier<string>,
  ) {
    this.drafts = new ChatDraftManager(chat.core.circle, chat.app.client.hub);
    mentionHandler.showDraft(chat.session.draft ?? '');
    inputController.subscribe(() => this.keep());
  }

  /** Whether texts have left the field that are not stored yet. */
  get isUnderWay(): boolean {
    return this.underWay.size > 0;
  }

  /**
   * Puts the newest draft into the field. Soon after the app has started, or after the conversation was closed, the row may
   * be behind, and the page may have been opened with an older one.
   */
  async restore(): Promise<void> {
    const { app, session } = this.chat;
    const { drafts, inputController, mentionHandler } = this;
    const shown = inputController.value;
    const kept = await drafts.getTempDraft(session.chatId);
    const row = await app.client.hub.sessions?.getSessionModel(session.chatId);
    const draft = kept ?? (row ?? session).draft ?? '';
    await mentionHandler.readNames(draft);
    if (inputController.value === shown) mentionHandler.showDraft(draft);
  }

  /** Sends a text that has just left the field. It counts as a draft until it is stored. Returns whether it is. */
  async send(typed: string, sendText: SendText): Promise<boolean> {
    const { encoded: text, keep } = this.mentionHandler.take(typed);
    const unsent: UnsentText = { text, isBeingStored: false };
    const { chatId } = this.chat.session;
    this.underWay.add(unsent);
    this.keep();
    try {
      const isSent = await sendText(text, () => {
        unsent.isBeingStored = true;
        return [this.drafts.writeForTempDraft(chatId, this.textWithout(unsent))];
      });
      if (!isSent) keep();
      return isSent;
    } finally {
      this.underWay.delete(unsent);
      this.keep();
    }
  }

  /** Puts a text into the field, after what is there. */
  append(text: string): void {
    const { mentionHandler } = this;
    mentionHandler.showDraft(joined([mentionHandler.encoded, text]));
  }

  /** Moves the draft to the chat's row, where it stays while no page is open. */
  close(): void {
    this.isClosed = true;
    this.keep();
  }

  reopen(): void {
    this.isClosed = false;
  }

  /**
   * Saves the draft, but not while a text is being stored: that text leaves the draft in the same moment, and could be
   * there again afterwards.
   */
  private keep(): void {
    const { chatId } = this.chat.session;
    const { work } = this.chat.core.circle;
    const isStoring = [...this.underWay].some(({ isBeingStored }) => isBeingStored);
    if (work.signal.aborted || isStoring) return;
    const draft = this.textWithout();
    this.drafts.updateTempDraft(chatId, draft);
    if (this.isClosed) work.start('Keeping a draft', this.drafts.updateSessionDraft(chatId, draft));
  }

  private textWithout(sent?: UnsentText): string {
    const left = [...this.underWay].filter((one) => one !== sent).map(({ text }) => text);
    return joined([...left, this.mentionHandler.encoded]);
  }
}

function joined(texts: readonly string[]): string {
  return texts.filter(Boolean).join('\n');
}
