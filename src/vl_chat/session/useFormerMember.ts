import { getUserShowName } from '../../vl_common/utils/getUserShowName.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import type { ChatGeneralHandler } from '../handler/ChatGeneralHandler.ts';

/** Returns a line for a chat of two whose other one was removed from a hosted circle: they can't read it any more. */
export function useFormerMember({ core, otherUser }: ChatGeneralHandler) {
  const text = useText();
  const { account, tenant } = core;
  useNotifier(tenant.info);
  if (!otherUser || !tenant.isGone(otherUser)) return undefined;
  const userName = getUserShowName(account.getUserNotifier(otherUser).value);
  return { statusText: text('vl_chat.left_circle', { userName }) };
}
