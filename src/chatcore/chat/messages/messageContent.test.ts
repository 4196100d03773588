import { expect, test } from 'vitest';
import { newMessage } from './MessageDBISAR.ts';
import {
  applyDecodedContentToMessage,
  decodeContent,
  getContent,
  getSubContent,
} from './messageContent.ts';

const json = JSON.stringify;
const pixel = 'data:image/png;base64,QUJD';

test.each<[string, string, string?]>([
  ['  hello ', 'text', 'hello'],
  ['17', 'text'],
  ['["a"]', 'text'],
  [json({ contentType: 'template', content: '{}' }), 'template', '{}'],
  [json({ contentType: 'Image', content: 'a' }), 'text'],
  [json({ contentType: 'image', content: 7 }), 'text'],
  [json({ contentType: 7, content: 'a' }), 'text'],
  [json({ contentType: 'image' }), 'text'],
  ['https://x/A.JPG?size=2', 'image'],
  ['https://x/a.jpg and more', 'text'],
  ['s3://bucket/a.ogg', 'audio'],
  ['https://x/a?m=video%2Fmp4', 'video'],
  ['https://x/a?blurhash=', 'image'],
  ['https://', 'text'],
  [pixel, 'image'],
  [`${pixel} `.replace('J', ' '), 'text', pixel.replace('J', ' ')],
])('%j is of type %s', (content, type, decryptContent = content) => {
  expect(decodeContent(content)).toEqual({ type, decryptContent });
});

test('clients that know only texts see one for everything', () => {
  const invoice = 'lnbc1qq';
  const npub = 'nostr:npub1xyz';
  expect(getContent('text', 'hi')).toBe('hi');
  expect(getContent('file', 'https://x/a.pdf')).toBe("[You've received a file via Varlo!]");
  expect(getContent('template', '{}')).toBe("[You've received a template via Varlo!]");
  expect(getContent('template', invoice)).toBe(invoice);
  expect(getContent('template', npub)).toBe(npub);
  expect(getContent('call', '{}', 'Missed call')).toBe('Missed call');

  expect(getSubContent('image', 'https://x/a.png')).toBeUndefined();
  const message = applyDecodedContentToMessage(
    newMessage({ messageId: 'a' }),
    'file',
    'https://x/a',
  );
  expect(message).toMatchObject({ type: 'file', decryptContent: 'https://x/a' });
});
