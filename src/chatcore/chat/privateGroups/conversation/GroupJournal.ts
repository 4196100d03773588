import type { Alongside, ProcessAnswer } from '../../../../mls/MlsEngine.ts';
import { Turns } from '../../../common/thread/Turns.ts';
import type { Notice } from '../../messages/noticeContent.ts';
import type { GroupParts } from '../GroupParts.ts';
import { deletionOfGroup, GroupNews } from './GroupNews.ts';
import { notice } from './notices.ts';

/** Writes down what happens in groups, then tells the app. */
export class GroupJournal {
  private readonly turns = new Turns();

  constructor(private readonly parts: GroupParts) {}

  /** Runs an operation of the engine that reads events of the group, and stores what they say: see `GroupNews`. */
  async follow(
    privateGroupId: string,
    operation: (alongside: Alongside<ProcessAnswer[]>) => Promise<ProcessAnswer[]>,
    isLive = false,
  ): Promise<ProcessAnswer[]> {
    const news = new GroupNews(this.parts, privateGroupId, isLive);
    const answers = await operation((answers) => news.writesFor(answers));
    if (news.isOver) {
      news.tellEnd();
      await this.deleteMLSGroup(privateGroupId);
    } else news.tell();
    return answers;
  }

  /** Adds a line that only this user sees. Without a time it gets the present one. */
  addNotice(privateGroupId: string, told: Notice, createdAt?: number): void {
    const { account, callBacks, messages, records } = this.parts;
    const group = records.getPrivateGroupNotifier(privateGroupId).value;
    const message = notice(group, told, account.currentPubKey, createdAt);
    messages.saveMessageToDB(message);
    callBacks.groupMessageCallBack(message);
  }

  /** Deletes a group and its messages on this device. The others don't hear of it. */
  deleteMLSGroup(privateGroupId: string): Promise<void> {
    // When the user leaves, the relay may send the event back before it answers. Then both delete the group.
    return this.turns.run(privateGroupId, () => this.delete(privateGroupId));
  }

  private async delete(privateGroupId: string): Promise<void> {
    const { callBacks, circle, records } = this.parts;
    const mlsGroupId = records.get(privateGroupId)?.mlsGroupId;
    if (!mlsGroupId) return;
    const writes = deletionOfGroup(privateGroupId, this.parts);
    if (records.checkInMyGroupList(privateGroupId))
      await circle.engine.deleteGroup(mlsGroupId, () => circle.database.alongside(...writes));
    else await circle.database.write(...writes);
    await records.forget(privateGroupId);
    callBacks.groupDeletedCallBack(privateGroupId);
  }
}
