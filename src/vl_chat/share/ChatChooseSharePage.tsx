import { useState } from 'react';
import { nextTask } from '../../platform/threads/nextTask.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { KnSearch } from '../../vl_common/component/input/KnSearch.tsx';
import { LoseFocusWrap } from '../../vl_common/component/input/LoseFocusWrap.tsx';
import { KnText } from '../../vl_common/component/KnText.tsx';
import { KnSectionListView } from '../../vl_common/component/list/KnSectionListView.tsx';
import { ListRow } from '../../vl_common/component/list/ListRow.tsx';
import { CommonToast } from '../../vl_common/component/overlay/CommonToast.ts';
import { KnAppBar } from '../../vl_common/component/page/KnAppBar.tsx';
import { KnScaffold } from '../../vl_common/component/page/KnScaffold.tsx';
import type { SharedContent } from '../../vl_common/FeatureModules.ts';
import { type ChatSessionModelISAR, isSelfChat } from '../../vl_common/hub/ChatSessionModelISAR.ts';
import { ChatSessionUtils } from '../../vl_common/hub/ChatSessionUtils.ts';
import { type ChatEntity, kindOf } from '../../vl_common/hub/chatKinds.ts';
import { useOneAtATime } from '../../vl_common/page/useOneAtATime.ts';
import { searchable } from '../../vl_common/search/searchable.ts';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { useApp, useCore, type VLApp } from '../../vl_common/VLApp.ts';
import { ChatAvatar } from '../../vl_common/widgets/ChatAvatar.tsx';
import { ChatMessagePage } from '../conversation/ChatMessagePage.tsx';
import { isNothingButLink } from '../preview/linkIn.ts';
import { askBeforeSharing } from './askBeforeSharing.tsx';
import { findWritableChats } from './findWritableChats.ts';
import { sendAsCard } from './sendAsCard.ts';

type Chats = readonly ChatSessionModelISAR[];

interface ChooseSharePageProps {
  chats: Chats;
  shared: SharedContent;
  onChosen: () => void;
  onStored: () => void;
}

/** Lets people choose the chat for what another app has handed over. */
export const ChatChooseSharePage = {
  /**
   * Resolves once the chosen chat has stored it, or when people close the page without a choice. Without a chat there is no
   * page: the one with the chats, where they begin one, is there already.
   */
  async open(app: VLApp, shared: SharedContent): Promise<void> {
    const { localized, navigator, overlays } = app;
    const chats = await findWritableChats(app);
    if (!chats.length)
      return CommonToast.show(overlays, localized.text('vl_chat.nowhere_to_share'));
    return new Promise((resolve) => {
      let isChosen = false;
      const onChosen = () => {
        isChosen = true;
      };
      const page = <ChooseSharePage {...{ chats, shared, onChosen }} onStored={resolve} />;
      void navigator.pushPage(page).then(() => isChosen || resolve());
    });
  },
};

function ChooseSharePage({ chats, shared, onChosen, onStored }: ChooseSharePageProps) {
  const text = useText();
  const app = useApp();
  const nameOf = useNameOf();
  const [, during] = useOneAtATime();
  const [query$] = useState(() => new ValueNotifier(''));
  const query = searchable(useNotifier(query$).trim());

  async function share(chat: ChatSessionModelISAR): Promise<void> {
    if (!(await askBeforeSharing(app, shared, nameOf(chat)))) return;
    onChosen();
    const hasFiles = shared.photos.length + shared.films.length > 0;
    const isLink = !hasFiles && isNothingButLink(shared.text);
    const isSent = isLink && (await sendAsCard(shared.text, chat, app));
    if (isSent) onStored();
    app.navigator.closeCovered(); // the chosen chat may be open there, and keeps its draft as it closes
    await nextTask();
    const rest = isSent ? {} : { shared, onStored };
    void ChatMessagePage.open(app, chat, { isPushWithReplace: true, ...rest });
  }

  const section = (header: string, chats: Chats) => ({
    header: text(header),
    items: chats.map((chat) => ({
      kind: 'custom' as const,
      customWidget: (
        <ChatRow key={chat.chatId} chat={chat} onTap={() => during(() => share(chat))} />
      ),
    })),
  });
  const searched = (isSingleChat: boolean) =>
    chats
      .filter((chat) => chat.isSingleChat === isSingleChat)
      .filter((chat) => searchable(nameOf(chat)).includes(query));
  const sections = query
    ? [
        section('vl_common.str_title_contacts', searched(true)),
        section('vl_common.str_title_groups', searched(false)),
      ]
    : [section('vl_common.str_recent_chats', chats)];

  return (
    <LoseFocusWrap>
      <KnScaffold
        appBar={
          <KnAppBar
            title={text('vl_chat.select_chat')}
            bottom={
              <KnSearch
                text$={query$}
                placeholder={text('vl_chat.search_chats')}
                padding={`${Adapt.px(8)} var(--edge)`}
              />
            }
          />
        }
      >
        <KnSectionListView items={sections.filter(({ items }) => items.length)} />
      </KnScaffold>
    </LoseFocusWrap>
  );
}

function ChatRow({ chat, onTap }: { chat: ChatSessionModelISAR; onTap: () => void }) {
  const core = useCore();
  const nameOf = useNameOf();
  const entity = useNotifier<ChatEntity>(kindOf(chat).entityOf(chat, core));
  const isSelf = isSelfChat(chat, core.account.currentPubKey);
  return (
    <ListRow
      leading={<ChatAvatar size="30px" entity={entity} isSelfChat={isSelf} />}
      title={
        <KnText.bodyLarge maxLines={1} dir="auto">
          {nameOf(chat)}
        </KnText.bodyLarge>
      }
      onTap={onTap}
    />
  );
}

/** Returns a function that returns a chat's current name. */
function useNameOf(): (chat: ChatSessionModelISAR) => string {
  const text = useText();
  const core = useCore();
  return (chat) =>
    isSelfChat(chat, core.account.currentPubKey)
      ? text('vl_chat.file_transfer_assistant')
      : ChatSessionUtils.nameOf(kindOf(chat).entityOf(chat, core).value);
}
