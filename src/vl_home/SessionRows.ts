import type { OpenCircle } from '../chatcore/circle/OpenCircle.ts';
import { remove } from '../chatcore/common/database/recordType.ts';
import { ChatSessionModelISAR } from '../vl_common/hub/ChatSessionModelISAR.ts';
import { SessionOrder } from './SessionOrder.ts';

/** The first page fills the screen, the others follow. */
const FIRST_PAGE = 30;
const PAGE = 1000;

export interface RowChange {
  chatId: string;
  changesOf(row: ChatSessionModelISAR): Partial<ChatSessionModelISAR>;
  /** Without it, a chat that has no row doesn't get one. */
  newRow?(): ChatSessionModelISAR;
  /** Returns whether `findMissing` finds this change if the app ends before it is written. `row` is what is stored. */
  isFoundAgain?(row: ChatSessionModelISAR | undefined): boolean;
}

/**
 * All rows of one stay in a circle. Only this class writes them, so each change is made to the newest version, and the
 * first two messages of a chat find the same row. Changes that come before the rows are read wait for them.
 */
export class SessionRows {
  readonly home = new SessionOrder(true);
  readonly archived = new SessionOrder(false);
  private readonly rows = new Map<string, ChatSessionModelISAR>();
  private readonly loaded: Promise<void>;
  private isOver = false;

  constructor(
    private readonly circle: OpenCircle,
    private readonly onChange: (row: ChatSessionModelISAR) => void,
    /** Returns the changes that were not written when the app ended. */
    private readonly findMissing: () => Promise<RowChange[]>,
  ) {
    this.loaded = this.load();
    circle.work.start('Reading the chats', this.loaded);
  }

  /** Ends all changes to the rows. */
  dispose(): void {
    this.isOver = true;
  }

  async all(): Promise<ChatSessionModelISAR[]> {
    await this.loaded;
    return [...this.rows.values()];
  }

  async get(chatId: string): Promise<ChatSessionModelISAR | undefined> {
    await this.loaded;
    return this.rows.get(chatId);
  }

  async change(change: RowChange): Promise<void> {
    await this.loaded;
    if (!this.isOver) this.make(change);
  }

  async remove(chatId: string): Promise<void> {
    await this.loaded;
    if (this.isOver || !this.rows.delete(chatId)) return;
    this.home.remove(chatId);
    this.archived.remove(chatId);
    await this.circle.database.write(remove(ChatSessionModelISAR, 'WHERE chatId = ?', [chatId]));
  }

  private make({ chatId, changesOf, newRow, isFoundAgain }: RowChange): void {
    const stored = this.rows.get(chatId);
    const row = stored ?? newRow?.();
    if (!row) return;
    const changed = { ...row, ...changesOf(row) };
    if (stored && isSame(changed, stored)) return;
    const { database } = this.circle;
    if (isFoundAgain?.(stored)) database.noteInDB(ChatSessionModelISAR, changed);
    else database.saveToDB(ChatSessionModelISAR, changed);
    this.show(changed);
  }

  private show(row: ChatSessionModelISAR): void {
    this.rows.set(row.chatId, row);
    const [shown, other] = row.isArchived ? [this.archived, this.home] : [this.home, this.archived];
    shown.put(row);
    other.remove(row.chatId);
    this.onChange(row);
  }

  private async load(): Promise<void> {
    await this.loadInto(this.home, false);
    await this.loadInto(this.archived, true);
    const missing = await this.findMissing();
    if (!this.isOver) for (const change of missing) this.make(change);
  }

  private async loadInto(order: SessionOrder, isArchived: boolean): Promise<void> {
    const sorting = `${order.hasPinned ? 'alwaysTop DESC, ' : ''}lastActivityTime DESC, chatId`;
    const clauses = `WHERE isArchived = ? ORDER BY ${sorting} LIMIT ? OFFSET ?`;
    let page: ChatSessionModelISAR[];
    let count = 0;
    let limit: number;
    do {
      limit = count ? PAGE : FIRST_PAGE;
      const parameters = [Number(isArchived), limit, count];
      page = await this.circle.database.find(ChatSessionModelISAR, clauses, parameters);
      for (const row of page) this.rows.set(row.chatId, row);
      order.append(page);
      count += page.length;
    } while (page.length === limit && !this.isOver);
  }
}

function isSame(a: ChatSessionModelISAR, b: ChatSessionModelISAR): boolean {
  const names = Object.keys(a) as (keyof ChatSessionModelISAR)[];
  return names.every((name) => a[name] === b[name]);
}
