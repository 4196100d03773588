import { type CallOutcome, callContent } from '../../chatcore/chat/calls/CallMessage.ts';
import type { ChatCard } from '../../vl_common/FeatureModules.ts';

/**
 * Messages that are more than a text travel as JSON: `{"type": code, "content": fields}`. Whatever a peer sends is read
 * field by field, and the paths on the peer's device are left out.
 */

export const CustomMessageType = {
  call: '2',
  /** A card with a link. */
  template: '3',
  /** Somebody's note on Nostr. */
  note: '4',
  /** A picture, also after it was sent. */
  imageSending: '7',
  video: '8',
  /** What is sent is only the link to its file. */
  voice: 'voice',
  /** From a newer version of the app. */
  unknown: 'unknown',
} as const;

const mediaFields = {
  texts: ['fileId', 'url', 'encrypted', 'encryptedNonce'],
  numbers: ['width', 'height'],
} as const;

const fieldsOf = {
  [CustomMessageType.template]: { texts: ['title', 'content', 'icon', 'link'], numbers: [] },
  [CustomMessageType.note]: {
    texts: [
      'sourceScheme',
      'authorIcon',
      'authorName',
      'authorDNS',
      'createTime',
      'note',
      'image',
      'link',
    ],
    numbers: [],
  },
  [CustomMessageType.imageSending]: mediaFields,
  [CustomMessageType.video]: mediaFields,
  [CustomMessageType.voice]: {
    texts: ['fileId', 'url', 'encrypted', 'encryptedNonce', 'mimeType'],
    numbers: ['seconds'],
  },
} as const;

type Fields = typeof fieldsOf;
type Content<Type extends keyof Fields> = {
  readonly [Name in Fields[Type]['texts'][number]]: string;
} & { readonly [Name in Fields[Type]['numbers'][number]]?: number };

export type NoteContent = Content<'4'>;

/** Texts that are not there are empty. */
export type CustomMessage =
  | { readonly type: '2'; readonly content: CallOutcome }
  | { readonly type: 'unknown'; readonly content: Record<string, never> }
  | {
      [Type in keyof Fields]: { readonly type: Type; readonly content: Content<Type> };
    }[keyof Fields];

export const unknownMessage: CustomMessage = { type: CustomMessageType.unknown, content: {} };

/** A photo or a film. */
export type MediaMessage = Extract<CustomMessage, { type: '7' | '8' }>;

/** What somebody has said. */
export type Voice = Content<'voice'>;

export function voiceMessage(content: Partial<Voice>): CustomMessage {
  return build(CustomMessageType.voice, content);
}

/**
 * Nothing for everything else. Only what was written here can name a file of this device: a photo or film that is still
 * to be sent, or a note to oneself. It lies in the circle's cache under its `fileId`, locked. Nor is anybody else believed
 * about how long a voice is: that shows when it is opened.
 */
export function parseCustomMessage(text: string, isFromHere = false): CustomMessage | undefined {
  const { type, content } = readObject(text) ?? {};
  if (!isKind(type) || !isObject(content)) return undefined;
  return build(type, isFromHere ? content : { ...content, fileId: '', seconds: 0 });
}

/** Pictures and videos are stored as the link to their file, and how to read it. */
export function mediaMessage(
  type: '7' | '8',
  url: string,
  encrypted?: string,
  encryptedNonce?: string,
): CustomMessage {
  return build(type, { url, encrypted, encryptedNonce });
}

/** What is stored of a picture that has no link yet. */
export function imageSendingMetaData(content: Partial<Content<'7'>>): string {
  return JSON.stringify(build(CustomMessageType.imageSending, content));
}

/** A card, as it is sent. */
export function templateMetaData({ title, subTitle, icon, link }: ChatCard): string {
  return JSON.stringify(
    build(CustomMessageType.template, { title, content: subTitle, icon, link }),
  );
}

/** The same for a film. */
export function videoMetaData(content: Partial<Content<'8'>>): string {
  return JSON.stringify(build(CustomMessageType.video, content));
}

/** A call is stored in a form of its own. */
export function callMessage(text: string): CustomMessage | undefined {
  const content = callContent.read(text);
  return content && { type: CustomMessageType.call, content };
}

export function readObject(text: string): Record<string, unknown> | undefined {
  if (!text.trimStart().startsWith('{')) return undefined;
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

function build(type: keyof Fields, given: Record<string, unknown>): CustomMessage {
  const { texts, numbers } = fieldsOf[type];
  const text = (name: string) => (typeof given[name] === 'string' ? given[name] : '');
  const content = Object.fromEntries<string | number>(texts.map((name) => [name, text(name)]));
  for (const name of numbers) {
    const value = given[name];
    if (typeof value === 'number' && value > 0) content[name] = value;
  }
  return { type, content } as CustomMessage;
}

function isKind(type: unknown): type is keyof Fields {
  return typeof type === 'string' && Object.hasOwn(fieldsOf, type);
}

function isObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
