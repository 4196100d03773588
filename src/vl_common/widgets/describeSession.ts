import type { Account } from '../../chatcore/account/Account.ts';
import { MessageType } from '../../chatcore/chat/messages/MessageType.ts';
import type { Localized } from '../../vl_localizable/Localized.ts';
import type { ChatSessionModelISAR } from '../hub/ChatSessionModelISAR.ts';
import { keptText } from '../hub/keptText.ts';
import { nameMentions } from '../utils/nameMentions.ts';
import { namePeople } from '../utils/namePeople.ts';
import { enoughOf, shorten } from '../utils/shorten.ts';
import { describeNotice } from './describeNotice.ts';

/** Returns what the row of a chat says, for places that can show only text. */
export function describeSession(
  session: ChatSessionModelISAR,
  text: Localized['text'],
  account: Pick<Account, 'getUserNotifier'>,
): string {
  const { content = '', contentSender, contentType, isSingleChat } = session;
  if (contentType === MessageType.system) return describeNotice(content, text, account);
  const words = enoughOf(keptText.read(session, text));
  const beginning = shorten(nameMentions(words, account).text);
  const isNameless = isSingleChat || !contentSender || contentType === MessageType.call;
  if (isNameless || !beginning) return beginning;
  const name = namePeople([contentSender], text, account);
  return text('vl_common.colon', { first: name, second: beginning });
}
