import { keptText } from '../vl_common/hub/keptText.ts';
import type { VLApp } from '../vl_common/VLApp.ts';
import { ChatDraftManager } from './drafts/ChatDraftManager.ts';
import { tellGroupEnd } from './groups/tellGroupEnd.tsx';
import { sendChosen } from './handler/sendChosen.ts';
import { UnsentFiles } from './handler/UnsentFiles.ts';
import { sessionMessageText } from './message/messagePreviewText.ts';
import { followSentLinks } from './preview/followSentLinks.ts';

/** What conversations have to do while none is open. */
export function followChats(
  app: Pick<VLApp, 'client' | 'localized' | 'modules' | 'overlays'>,
): void {
  const { client } = app;
  const { hub, login } = client;
  hub.sessionMessageTextBuilder = (message) =>
    keptText.write((text) => sessionMessageText(message, text));
  followSentLinks(client);
  hub.addObserver({
    didGroupEnd: (group, endedBy) => {
      const { core } = login.state.value;
      if (core) tellGroupEnd(app, core, group, endedBy).catch(console.error);
    },
  });
  let last = login.state.value.core;
  login.state.subscribe(() => {
    const { core } = login.state.value;
    if (core && core !== last) {
      core.circle.work.start('Moving drafts', new ChatDraftManager(core.circle, hub).setup());
      new UnsentFiles(app, core);
      core.circle.work.start('Sending what was chosen', sendChosen(app, core));
    }
    last = core;
  });
}
