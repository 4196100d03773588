import type { VLApp } from '../vl_common/VLApp.ts';
import { SessionListDataController } from './SessionListDataController.ts';

/** Keeps the list of chats of whatever circle the user is in, also while no screen shows it. */
export function keepSessions({ client }: Pick<VLApp, 'client'>): void {
  const { hub, login } = client;
  let core = login.state.value.core;
  let list = core && new SessionListDataController(core, hub);
  login.state.subscribe(() => {
    if (login.state.value.core === core) return;
    list?.dispose();
    core = login.state.value.core;
    list = core && new SessionListDataController(core, hub);
  });
}
