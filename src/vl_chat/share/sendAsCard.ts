import { VLLoading } from '../../vl_common/component/overlay/VLLoading.ts';
import type { ChatSessionModelISAR } from '../../vl_common/hub/ChatSessionModelISAR.ts';
import type { VLApp } from '../../vl_common/VLApp.ts';
import { sendTemplateMessage } from '../handler/sendToChat.ts';
import { lookUp } from '../preview/lookUp.ts';

/** Sends a link with what its page says about itself. Returns false if that is nothing, or can't be sent. */
export async function sendAsCard(
  sharedLink: string,
  { chatId }: ChatSessionModelISAR,
  app: VLApp,
): Promise<boolean> {
  const { core } = app.client.login.state.value;
  if (!core?.circle.hasRelay) return false;
  const { title, description, image, link } = await VLLoading.during(app.overlays, () =>
    lookUp(sharedLink, app.client, core, { isShare: true }),
  );
  if (!title || !link) return false;
  const card = { title, subTitle: description ?? '', icon: image?.url, link };
  return sendTemplateMessage(app, chatId, card).then(
    () => true,
    () => false, // the link goes alone, and people hear why if it does not
  );
}
