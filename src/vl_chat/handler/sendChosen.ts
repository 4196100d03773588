import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { CommonToast } from '../../vl_common/component/overlay/CommonToast.ts';
import { ChatSessionModelISAR } from '../../vl_common/hub/ChatSessionModelISAR.ts';
import { explainFailure } from '../../vl_common/utils/explainFailure.ts';
import type { VLApp } from '../../vl_common/VLApp.ts';
import { ChosenFileISAR } from '../drafts/ChosenFileISAR.ts';
import { ChatMediaSender } from './ChatMediaSender.ts';
import { ChosenFiles } from './ChosenFiles.ts';
import { HeldMessages } from './HeldMessages.ts';

type App = Pick<VLApp, 'client' | 'localized' | 'overlays'>;

/**
 * Goes on with what people had chosen when the app ended. Call it when a stay begins, before anybody can choose something
 * else.
 */
export async function sendChosen(app: App, core: ChatCoreManager): Promise<void> {
  const { database } = core.circle;
  const all = await database.find(ChosenFileISAR, 'ORDER BY createdAt');
  for (const chatId of new Set(all.map((record) => record.chatId))) {
    const records = all.filter((record) => record.chatId === chatId);
    const [session] = await database.find(ChatSessionModelISAR, 'WHERE chatId = ?', [chatId]);
    await sendInChat(session, records, app, core).catch((error) => {
      CommonToast.show(app.overlays, explainFailure(error, app.localized.text));
    });
  }
}

/** Without a session the chat is deleted, and with it goes what was chosen for it. */
async function sendInChat(
  session: ChatSessionModelISAR | undefined,
  records: readonly ChosenFileISAR[],
  app: App,
  core: ChatCoreManager,
): Promise<void> {
  const chosen = new ChosenFiles(app.client, core);
  const isOver = ({ isSettled }: ChosenFileISAR) => isSettled || !session;
  await chosen.forget(...records.filter(isOver));
  if (!session) return;
  const place = { app, core, session, held: new HeldMessages(session, core) };
  const open = records.filter((record) => !isOver(record));
  const films = open.filter(({ isFilm }) => isFilm); // a copy would have taken as long as storing the message
  await chosen.giveUp('filmsNotSent', films, place);
  await new ChatMediaSender(place).sendKept(open.filter(({ isFilm }) => !isFilm));
}
