import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import type { GroupDBISAR } from '../../chatcore/chat/privateGroups/GroupDBISAR.ts';
import { KnAlertAction } from '../../vl_common/component/overlay/KnAlertAction.tsx';
import { KnAlertDialog } from '../../vl_common/component/overlay/KnAlertDialog.tsx';
import { copyText } from '../../vl_common/page/copyText.ts';
import { nameMentions } from '../../vl_common/utils/nameMentions.ts';
import { namePeople } from '../../vl_common/utils/namePeople.ts';
import { shorten, shortenName } from '../../vl_common/utils/shorten.ts';
import type { VLApp } from '../../vl_common/VLApp.ts';
import { ChatDraftManager } from '../drafts/ChatDraftManager.ts';

/** Says who has deleted which chat, and lets the user copy what they were writing there. */
export async function tellGroupEnd(
  app: Pick<VLApp, 'client' | 'localized' | 'overlays'>,
  { account, circle }: ChatCoreManager,
  { isDirectMessage, name, privateGroupId }: GroupDBISAR,
  endedBy: string,
): Promise<void> {
  const { client, localized, overlays } = app;
  const { text } = localized;
  const draft = await new ChatDraftManager(circle, client.hub).getDraft(privateGroupId);
  const title = text(isDirectMessage ? 'vl_chat.chat_ended_by' : 'vl_chat.group_ended_by', {
    userName: namePeople([endedBy], text, account),
    groupName: shortenName(name),
  });
  if (!draft) {
    await KnAlertDialog.show(overlays, [KnAlertAction.ok], { title });
    return;
  }
  const written = nameMentions(draft, account).text;
  const copy = { label: text('vl_common.copyButtonLabel'), value: 'copy' };
  const answer = await KnAlertDialog.show(overlays, [copy, { ...KnAlertAction.ok, value: 'ok' }], {
    title,
    content: (
      <>
        <p>{text('vl_chat.unsent_text')}</p>
        <p dir="auto">{shorten(written)}</p>
      </>
    ),
    barrierDismissible: false,
  });
  if (answer === 'copy') await copyText(app, written);
}
