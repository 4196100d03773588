import type { CallOutcome } from '../../chatcore/chat/calls/CallMessage.ts';
import { MessageType } from '../../chatcore/chat/messages/MessageType.ts';
import type { FileType } from '../../vl_common/files/FileType.ts';
import { shorten } from '../../vl_common/utils/shorten.ts';
import type { Localized } from '../../vl_localizable/Localized.ts';

/** The kinds of messages that are more than a text, by the codes under which they travel. */
export const CustomMessageType = {
  call: '2',
  /** A card with a link. */
  template: '3',
  /** Somebody's note on Nostr. */
  note: '4',
  /** A picture, also after it was sent. */
  imageSending: '7',
  video: '8',
  voice: 'voice',
  /** From a newer version of the app. */
  unknown: 'unknown',
} as const;
export type CustomMessageType = (typeof CustomMessageType)[keyof typeof CustomMessageType];

/** What differs between the kinds, as far as it needs no screen: `messageViews` has the rest. */
interface MessageKind<Content> {
  /** Reads the fields that somebody has sent. `undefined` where only this device writes such messages. */
  readonly read: ((sent: Fields) => Content) | undefined;
  /** The message in one line. */
  preview(content: Content, text: Localized['text']): string;
  readonly hasBubble: boolean;
  /** `undefined` for messages without a file. */
  readonly file: MessageFile | undefined;
}

/** How the file of a message gets to the others. */
interface MessageFile {
  readonly fileType: FileType;
  /** What the message becomes once a server has its file. */
  readonly type: MessageType;
  /** What it becomes if the file is not locked: other apps send such files. */
  readonly openType: MessageType;
  /** The text for people when no server takes the file. */
  readonly notTaken: string;
}

type Fields = Readonly<Record<string, unknown>>;

const kinds = {
  [CustomMessageType.call]: kind<CallOutcome>({
    read: undefined,
    preview: ({ media }, text) =>
      text(media === 'audio' ? 'vl_chat.voice_call' : 'vl_chat.video_call'),
    hasBubble: true,
    file: undefined,
  }),
  [CustomMessageType.template]: kind({
    read: (sent) => textsIn(sent, 'title', 'content', 'icon', 'link'),
    preview: ({ title }, text) =>
      text('vl_common.message_type_template', { title: shorten(title) }),
    hasBubble: false,
    file: undefined,
  }),
  [CustomMessageType.note]: kind({
    read: (sent) => ({
      ...textsIn(sent, 'authorIcon', 'authorName', 'authorDNS', 'createTime'),
      ...textsIn(sent, 'sourceScheme', 'note', 'image', 'link'),
    }),
    preview: ({ sourceScheme }, text) =>
      shorten(sourceScheme) || text('vl_common.message_type_template'),
    hasBubble: false,
    file: undefined,
  }),
  [CustomMessageType.imageSending]: kind({
    read: readMedium,
    preview: (_, text) => text('vl_common.message_type_image'),
    hasBubble: false,
    file: {
      fileType: 'image',
      type: MessageType.encryptedImage,
      openType: MessageType.image,
      notTaken: 'vl_chat.photos_not_taken',
    },
  }),
  [CustomMessageType.video]: kind({
    read: readMedium,
    preview: (_, text) => text('vl_common.message_type_video'),
    hasBubble: false,
    file: {
      fileType: 'video',
      type: MessageType.encryptedVideo,
      openType: MessageType.video,
      notTaken: 'vl_chat.videos_not_taken',
    },
  }),
  [CustomMessageType.voice]: kind({
    read: (sent) => ({
      ...readFile(sent),
      ...textsIn(sent, 'mimeType'),
      ...numbersIn(sent, 'seconds'),
    }),
    preview: (_, text) => text('vl_common.message_type_audio'),
    hasBubble: true,
    file: {
      fileType: 'voice',
      type: MessageType.encryptedAudio,
      openType: MessageType.audio,
      notTaken: 'vl_chat.voice_not_taken',
    },
  }),
  [CustomMessageType.unknown]: kind<Record<string, never>>({
    read: undefined,
    preview: (_, text) => text('vl_common.message_type_unknown'),
    hasBubble: true,
    file: undefined,
  }),
};

/** What a message of each kind holds. */
export type MessageContents = {
  [Type in CustomMessageType]: typeof kinds extends Record<Type, MessageKind<infer Content>>
    ? Content
    : never;
};

export const messageKinds: { [Type in CustomMessageType]: MessageKind<MessageContents[Type]> } =
  kinds;

/** Lets the compiler find out what the kind holds. */
function kind<Content>(row: MessageKind<Content>): MessageKind<Content> {
  return row;
}

/** A file has a link, and until then a name on this device. */
function readFile(sent: Fields) {
  return textsIn(sent, 'fileId', 'url', 'encrypted', 'encryptedNonce');
}

function readMedium(sent: Fields) {
  return { ...readFile(sent), ...numbersIn(sent, 'width', 'height') };
}

/** Texts that are not there are empty. */
function textsIn<Name extends string>(sent: Fields, ...names: Name[]) {
  const text = (value: unknown) => (typeof value === 'string' ? value : '');
  const found = names.map((name) => [name, text(sent[name])]);
  return Object.fromEntries(found) as { readonly [One in Name]: string };
}

function numbersIn<Name extends string>(sent: Fields, ...names: Name[]) {
  const isNumber = (value: unknown) => typeof value === 'number' && value > 0;
  const found = names.flatMap((name) => (isNumber(sent[name]) ? [[name, sent[name]]] : []));
  return Object.fromEntries(found) as { readonly [One in Name]?: number };
}
