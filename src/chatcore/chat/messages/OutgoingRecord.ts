import type { Write } from '../../../platform/SqlStore.ts';
import type { DBISAR } from '../../common/database/DBISAR.ts';
import { put, update } from '../../common/database/recordType.ts';
import { MessageDBISAR } from './MessageDBISAR.ts';
import type { SendOptions } from './outgoingMessage.ts';

/** Whatever it speaks of can already be read from the database. */
export interface MessageListener {
  added(message: MessageDBISAR): void;
  /** `replacedId` is its own id, unless it had another one before. */
  changed(message: MessageDBISAR, replacedId: string): void;
}

interface Circumstances extends Pick<SendOptions, 'alongside' | 'onStored'> {
  /** The stored message that this one takes the place of. */
  replaced?: MessageDBISAR | undefined;
}

/** A message that is on its way, and what is still to be written and told of it. */
export interface Outgoing {
  readonly record: MessageDBISAR;
  /** For the transaction before anybody else can read the message. */
  writes(changes?: Partial<MessageDBISAR>): Write[] | Promise<Write[]>;
  /** Once it is written. */
  tell(): void;
}

/** For one that is not written together with something else. */
export async function storeOutgoing(outgoing: Outgoing, database: DBISAR): Promise<void> {
  const writes = await outgoing.writes();
  if (writes.length) await database.write(...writes);
  outgoing.tell();
}

/** A new message. It comes last in the chat, or takes the place of the one that it replaces. */
export class OutgoingRecord implements Outgoing {
  readonly record: MessageDBISAR;

  constructor(
    record: MessageDBISAR,
    private readonly listener: MessageListener,
    private readonly circumstances: Circumstances = {},
  ) {
    const { replaced } = circumstances;
    this.record = { ...record, createTime: replaced?.createTime ?? record.createTime };
  }

  writes(changes: Partial<MessageDBISAR> = {}): Write[] {
    const { replaced, alongside = () => [] } = this.circumstances;
    const record = { ...this.record, ...changes };
    const write = replaced
      ? update(MessageDBISAR, record, 'WHERE messageId = ?', [replaced.messageId])
      : put(MessageDBISAR, record);
    return [write, ...alongside()];
  }

  tell(): void {
    const { onStored, replaced } = this.circumstances;
    if (replaced) this.listener.changed(this.record, replaced.messageId);
    else this.listener.added(this.record);
    onStored?.();
  }
}
