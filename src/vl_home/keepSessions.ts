import type { ChatCoreManager } from '../chatcore/ChatCoreManager.ts';
import { until } from '../platform/until.ts';
import type { VLApp } from '../vl_common/VLApp.ts';
import { keepLastChats } from './keepLastChats.ts';
import { SessionListDataController } from './SessionListDataController.ts';

/** Keeps the list of chats of the circle that the user is in, also while no screen shows it. */
export function keepSessions({ client }: Pick<VLApp, 'client'>): void {
  const { hub, lastChats, login } = client;
  let core: ChatCoreManager | undefined;
  let leave = () => {};
  const follow = () => {
    if (login.state.value.core === core) return;
    leave();
    core = login.state.value.core;
    leave = core ? enter(core) : () => {};
  };
  login.state.subscribe(follow);
  follow();

  function enter(core: ChatCoreManager): () => void {
    const list = new SessionListDataController(core, hub);
    const stopKeeping = keepLastChats(core, list, lastChats);
    replaceLast(core, list).catch(console.error);
    return () => {
      stopKeeping();
      list.dispose();
    };
  }

  /** Replaces the rows of the last start. The names are read before that, or people would see keys for a moment. */
  async function replaceLast(core: ChatCoreManager, list: SessionListDataController) {
    await until(list.sessions, (rows) => rows !== undefined);
    const names = Object.keys(lastChats.shown.value?.users ?? {});
    await core.account.getUserInfos(names).finally(() => lastChats.giveWay());
  }
}
