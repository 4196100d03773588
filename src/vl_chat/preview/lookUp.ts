import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { NO_PREVIEW, type PreviewData } from '../../vl_chat_ui/models/PreviewData.ts';
import { InviteLink } from '../../vl_common/scheme/InviteLink.ts';
import type { VLClient } from '../../vl_common/VLApp.ts';
import { linkIn } from './linkIn.ts';
import { WebURLHelper } from './WebURLHelper.ts';

/** Returns what is behind the first link of a text. The search ends when the user leaves the circle. */
export function lookUp(
  text: string,
  client: VLClient,
  core: ChatCoreManager,
  options?: { isShare: boolean },
): Promise<PreviewData> {
  const { needs, work } = core.circle;
  const link = linkIn(text);
  // No server may learn the code in an invitation.
  if (link && InviteLink.isOne(link, needs.operator.webOrigin)) return Promise.resolve(NO_PREVIEW);
  const { imageCache } = client.filesOf(core);
  return WebURLHelper.getPreviewData(
    text,
    {
      httpFetch: (url, request) => needs.httpFetch(url, request),
      openPicture: client.host.openPicture,
      keepPicture: (url, picture) => imageCache.putFile(url, picture),
      signal: work.signal,
    },
    options,
  );
}
