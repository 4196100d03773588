import type { MessageDBISAR } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import { asList, asText, parseJson } from '../../nostr/checked.ts';
import { Failure } from '../../platform/Failure.ts';
import { twoDigits } from '../../vl_common/utils/VLDateUtils.ts';

type Details = readonly (readonly [name: string, value: string])[];

/** With these anybody could open the file of a message. */
const secretTags = ['decryption-key', 'decryption-nonce'];
const secretFields = ['encrypted', 'encryptedNonce'];

/** Returns what is stored of a message, under the names it has there. */
export function propertiesOf(message: MessageDBISAR): Details {
  const { messageId, sender, groupId, kind, tags, createTime, type, decryptContent } = message;
  return [
    ['messageId', messageId],
    ['sender', sender],
    ['groupId', groupId],
    ['kind', String(kind)],
    ['tags', withoutKeys(tags)],
    ['createTime', formatTimestamp(createTime)],
    ['type', type],
    ['decryptContent', withoutKeys(decryptContent)],
  ];
}

/** Returns the relay's answer to a message. Nothing when there is none, or it cannot be read. */
export function answerTo({ sendOkEvent }: MessageDBISAR): Details | undefined {
  const answer = readAnswer(sendOkEvent);
  return (
    answer && [
      ['eventId', answer.eventId],
      ['status', answer.isAccepted ? 'Success' : 'Failed'],
      ['message', answer.message],
    ]
  );
}

/** Returns why a message was not sent, where people can do something about it. */
export function whyUnsent({ sendOkEvent }: MessageDBISAR): Failure | undefined {
  const { message = '', reason = '' } = readAnswer(sendOkEvent) ?? {};
  return reason && reason !== 'Error' ? new Failure(reason, message) : undefined;
}

function readAnswer(sendOkEvent = '') {
  try {
    const [, eventId, isAccepted, message, reason = ''] = asList(parseJson(sendOkEvent));
    return {
      eventId: asText(eventId),
      isAccepted: isAccepted === true,
      message: asText(message),
      reason: asText(reason),
    };
  } catch {
    return undefined;
  }
}

function withoutKeys(text: string): string {
  if (![...secretTags, ...secretFields].some((name) => text.includes(`"${name}"`))) return text;
  const leaveOut = (name: string, value: unknown) => {
    if (secretFields.includes(name)) return undefined;
    return Array.isArray(value) ? value.filter((one) => !isSecretTag(one)) : value;
  };
  try {
    return JSON.stringify(JSON.parse(text, leaveOut));
  } catch {
    return text; // a text that only mentions these names
  }
}

function isSecretTag(tag: unknown): boolean {
  return Array.isArray(tag) && secretTags.includes(tag[0]);
}

/** `2026-03-05 14:07:09` */
function formatTimestamp(seconds: number): string {
  const time = new Date(seconds * 1000);
  const day = [time.getMonth() + 1, time.getDate()].map(twoDigits);
  const clock = [time.getHours(), time.getMinutes(), time.getSeconds()].map(twoDigits);
  return `${[time.getFullYear(), ...day].join('-')} ${clock.join(':')}`;
}
