import type { Write } from '../../../platform/SqlStore.ts';
import type { DBISAR } from '../../common/database/DBISAR.ts';
import { put, update } from '../../common/database/recordType.ts';
import { MessageDBISAR } from './MessageDBISAR.ts';
import type { SendOptions } from './outgoingMessage.ts';

/** Each function is called once the message is in the database. */
export interface MessageListener {
  added(message: MessageDBISAR): void;
  /** `replacedId` is the id that the message had before. Mostly it is the same. */
  changed(message: MessageDBISAR, replacedId: string): void;
}

interface Circumstances extends Pick<SendOptions, 'alongside' | 'onStored'> {
  /** The stored message that this one takes the place of. */
  replaced?: MessageDBISAR | undefined;
}

/** A message that is on its way, and what is still to be written and told of it. */
export interface Outgoing {
  readonly record: MessageDBISAR;
  /** Returns what is to be stored before the message leaves this device. */
  writes(changes?: Partial<MessageDBISAR>): Write[] | Promise<Write[]>;
  /** Call it once the message is stored. */
  tell(): void;
}

/** Stores a message by itself, where nothing else belongs to the same transaction. */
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
