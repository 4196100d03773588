import type { ReactNode } from 'react';
import { type UIMessage, UIMessageStatus } from '../../vl_chat_ui/models/UIMessage.ts';
import { KnPopupMenu } from '../../vl_common/component/overlay/KnPopupMenu.tsx';
import type { KnPopupMenuItem } from '../../vl_common/component/overlay/PopupMenu.tsx';
import { hasMouse } from '../../vl_common/utils/hasMouse.ts';
import { nameMentions } from '../../vl_common/utils/nameMentions.ts';
import type { ChatGeneralHandler } from '../handler/ChatGeneralHandler.ts';
import { pictureIn } from '../message/pictureMessage.ts';
import { MessageDetailPage } from './MessageDetailPage.tsx';

interface MessageLongPressMenuProps {
  chat: ChatGeneralHandler;
  message: UIMessage;
  /** The message's bubble. */
  children: ReactNode;
}

export function MessageLongPressMenu({ chat, message, children }: MessageLongPressMenuProps) {
  // A message that is just being signed has no menu yet: it could not be deleted.
  if (!message.remoteId) return children;
  /** Closes the phone's keyboard, which would come back with the focus when the menu closes. */
  function onOpen() {
    if (!hasMouse()) chat.chatState?.inputField?.blur();
  }
  return (
    <KnPopupMenu trigger="longPress" items={() => itemsOf(message, chat)} onOpen={onOpen}>
      {children}
    </KnPopupMenu>
  );
}

function itemsOf(message: UIMessage, chat: ChatGeneralHandler): KnPopupMenuItem[] {
  const { app, core, gestures, menu } = chat;
  const { text } = app.localized;
  const { remoteId, isMe, status } = message;
  const items: KnPopupMenuItem[] = [];
  const add = (key: string, icon: KnPopupMenuItem['icon'], onTap: () => void) =>
    items.push({ title: text(key), icon, onTap });
  const isSent = status !== UIMessageStatus.error && status !== UIMessageStatus.sending;
  if (isSent && chat.canAnswer)
    add('vl_chat.message_menu_quote', 'icon_message_swipe_quote', () =>
      gestures.quoteMenuItemPressHandler(message),
    );
  if (message.type === 'text')
    add('vl_chat.message_menu_copy', 'icon_copy', () => {
      void menu.copy(nameMentions(message.text, core.account).text);
    });
  const picture = pictureIn(message);
  if (picture && (picture.url || chat.isSelfChat)) {
    add('vl_chat.message_menu_copy', 'icon_copy', () => void menu.copyPicture(picture));
    add('vl_chat.message_menu_save', 'icon_download', () => void menu.savePicture(picture));
  }
  if (!isMe) add('vl_chat.message_menu_report', 'error', () => void menu.report(message));
  if (remoteId && app.client.appConfig.showMessageInfoOptionNotifier.value)
    add('vl_chat.message_menu_info', 'info', () => MessageDetailPage.open(app, remoteId));
  items.push({
    title: text('vl_chat.message_menu_delete'),
    icon: 'delete',
    isDestructive: true,
    onTap: () => void menu.delete(message),
  });
  return items;
}
