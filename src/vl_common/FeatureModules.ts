import type { ReactNode } from 'react';
import type { Circle } from '../chatcore/circle/Circle.ts';
import type { CallMedia } from '../platform/CallLine.ts';
import type { ChatSessionModelISAR } from './hub/ChatSessionModelISAR.ts';

export interface OpenChatOptions {
  /** The chat opens at this message instead of the newest one. */
  anchorMsgId?: string;
  /** The chat takes the place of the page on top. */
  isPushWithReplace?: boolean;
  /** The chat is opened to write something, not to read: the field has the cursor. */
  isForWriting?: boolean;
  /** Goes into the chat as soon as it is open. */
  shared?: SharedContent;
  /** Is called once all of `shared` is stored. */
  onStored?: () => void;
}

/** What another app has handed over. */
export interface SharedContent {
  /** Empty where there are only files. */
  text: string;
  photos: readonly Blob[];
  films: readonly SharedFilm[];
}

export interface SharedFilm {
  file: File;
  /** Its first picture. None when this device cannot show it. */
  still?: Blob | undefined;
}

export interface CallWish {
  media: CallMedia;
  /** The other one's key. */
  peer: string;
  /** The chat of the two. */
  privateGroupId: string;
}

/** A message with a link that says what is behind it. */
export interface ChatCard {
  title?: string;
  subTitle?: string;
  /** The address of a picture. */
  icon?: string;
  link?: string;
}

/** What each feature module offers to the others. A page is a function that resolves when the page closes. */
export interface FeatureModules {
  vl_login: {
    /** Into another circle: one of the account's own, if there are any to restore, or a new one. */
    joinCircle(): Promise<void>;
  };
  vl_chat: {
    /** The conversation. */
    ChatMessagePage(session: ChatSessionModelISAR, options?: OpenChatOptions): Promise<void>;
    /** Call it when a finger touches the row of a chat: if a tap follows, the conversation opens sooner. */
    prepareChat(session: ChatSessionModelISAR): Promise<void>;
    /** With a `chatId` it is opened from that conversation, and offers no new one. */
    ContactUserInfoPage(user: { pubkey: string; chatId?: string }): Promise<void>;
    /** Who is in a group, and how it is changed. */
    GroupInfoPage(group: { groupId: string }): Promise<void>;
    KnNewMessagePage(): Promise<void>;
    /**
     * Asks which chat it is for, and whether it is to go there. Resolves once that chat has stored it, or when people close
     * the page without a choice.
     */
    ChatChooseSharePage(shared: SharedContent): Promise<void>;
    /**
     * Sends a card. `receiverPubkey` is somebody whom the user has a chat with, or the id of a chat. Fails where there is
     * none. For other modules: nobody here calls it yet.
     */
    sendTemplateMessage(card: ChatCard & { receiverPubkey: string }): Promise<void>;
    /**
     * Sends the text of this key as a notice: others read it as a message of the user's. For other modules: nobody here
     * calls it yet.
     */
    sendSystemMsg(notice: { chatId: string; localTextKey: string }): Promise<void>;
    /**
     * Returns the content of a card that shows whose key the text is, and nothing for any other text. For other modules:
     * nobody here calls it yet.
     */
    getTryDecodeNostrScheme(text: string): Promise<string | undefined>;
    /** Plays a film from an address. For other modules: nobody here calls it yet. */
    ChatVideoPlayPage?(film: { videoUrl: string }): Promise<void>;
  };
  vl_call: {
    /** Starts a call, or returns to the one that is on. If there is a problem, the screen says it. */
    startCall(call: CallWish): Promise<void>;
    /** Ends the call that is on in this chat, if there is one. Resolves when the chat has its line. */
    endCallIn(chatId: string): Promise<void>;
  };
  vl_usercenter: {
    /** Asks the user for their name. */
    NicknameSettingsPage(): Promise<void>;
    /** The drawer beside the chats. `close` is called when people have chosen a circle in it. */
    settingSliderBuilder(close: () => void): ReactNode;
    /** An invitation into the hosted circle, or into a chat with the user. */
    QRCodeDisplayPage(circle?: Circle): Promise<void>;
    /** Where the circle's photos and files go. */
    FileServerPage(): Promise<void>;
  };
}
