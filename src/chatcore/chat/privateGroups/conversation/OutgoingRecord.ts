import type { Write } from '../../../../platform/SqlStore.ts';
import { put, update } from '../../../common/database/recordType.ts';
import { MessageDBISAR } from '../../messages/MessageDBISAR.ts';
import type { GroupsCallBacks } from '../GroupParts.ts';

/** The record of a message on its way. It comes last in the chat, or takes the place of the message that it replaces. */
export class OutgoingRecord {
  private readonly record: MessageDBISAR;

  constructor(
    record: MessageDBISAR,
    private readonly replaced: MessageDBISAR | undefined,
    private readonly callBacks: GroupsCallBacks,
    private readonly alongside: () => Write[] = () => [],
  ) {
    this.record = { ...record, createTime: replaced?.createTime ?? record.createTime };
  }

  writes(changes: Partial<MessageDBISAR> = {}): Write[] {
    const record = { ...this.record, ...changes };
    const write = this.replaced
      ? update(MessageDBISAR, record, 'WHERE messageId = ?', [this.replaced.messageId])
      : put(MessageDBISAR, record);
    return [write, ...this.alongside()];
  }

  /** Once it is written. */
  tell(changes: Partial<MessageDBISAR> = {}): void {
    const record = { ...this.record, ...changes };
    if (this.replaced) this.callBacks.groupMessageUpdateCallBack(record, this.replaced.messageId);
    else this.callBacks.groupMessageCallBack(record);
  }
}
