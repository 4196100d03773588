import { expect, test } from 'vitest';
import { newMessage } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import { contentOf } from './contentOf.ts';
import { sessionMessageText } from './messagePreviewText.ts';

const text = (key: string, { title = '' } = {}) => `${key} ${title}`.trim();
const card = (type: unknown, content: unknown) => JSON.stringify({ type, content });
const unsupported = { type: 'custom', metadata: { type: 'unknown' } };
const url = 'https://files.example/1';
const INLINE = 'data:image/png;base64,QUJD';
const picture = { url, encrypted: 'k', encryptedNonce: 'n' };

test.each([
  ['text', 'Hello', { text: 'Hello' }, 'Hello'],
  [
    'text',
    '{"content": "from an older client"}',
    { text: 'from an older client' },
    'from an older client',
  ],
  ['text', '"Hello"', { text: '"Hello"' }, '"Hello"'],
  ['text', '{"content": 1}', { text: '{"content": 1}' }, '{"content": 1}'],
  ['text', '4711', { text: '4711' }, '4711'],
  [
    'encryptedImage',
    url,
    { metadata: { type: '7', content: picture } },
    'vl_common.message_type_image',
  ],
  ['video', url, { metadata: { type: '8', content: picture } }, 'vl_common.message_type_video'],
  [
    'template',
    card('7', { url, encrypted: 'k', path: '/etc/passwd', width: 9, height: '9' }),
    { metadata: { type: '7', content: { url, encrypted: 'k', encryptedNonce: '', width: 9 } } },
    'vl_common.message_type_image',
  ],
  [
    'template',
    card('3', { title: 'Lunch', content: 4, link: 'https://example.com' }),
    {
      metadata: {
        type: '3',
        content: { title: 'Lunch', content: '', icon: '', link: 'https://example.com' },
      },
    },
    'vl_common.message_type_template Lunch',
  ],
  ['template', card('4', {}), { type: 'custom' }, 'vl_common.message_type_template'],
  ['template', card(7, { url }), unsupported, 'vl_common.message_type_unknown'],
  ['template', card('toString', {}), unsupported, 'vl_common.message_type_unknown'],
  ['template', card('3', null), unsupported, 'vl_common.message_type_unknown'],
  ['template', 'no JSON', unsupported, 'vl_common.message_type_unknown'],
  ['call', '{"media": "video"}', { type: 'custom' }, 'vl_chat.video_call'],
  ['call', 'no JSON', unsupported, 'vl_common.message_type_unknown'],
  ['system', '{"kind":"removed"}', { type: 'system' }, '{"kind":"removed"}'],
  ['encryptedAudio', url, { type: 'custom' }, 'vl_common.message_type_audio'],
  ['file', url, unsupported, 'vl_common.message_type_file'],
])('%s: %s', (type, decryptContent, content, preview) => {
  const secret = { decryptSecret: 'k', decryptNonce: 'n' };
  const message = newMessage({ messageId: '1', type, decryptContent, ...secret });
  expect(contentOf(message)).toMatchObject(content);
  expect(JSON.stringify(contentOf(message))).not.toContain('passwd');
  expect(sessionMessageText(message, text)).toBe(preview);
});

test.each([
  ['image', 'https://files.example/a.jpg', 'https://files.example/a.jpg'],
  ['video', url, url],
  ['audio', 's3://songs/a.ogg', 's3://songs/a.ogg'],
  ['template', card('7', { url, encryptedNonce: 'n' }), url],
  ['template', card('8', { url }), url],
  ['encryptedImage', url, url],
  ['template', card('7', { url: INLINE }), 'vl_common.message_type_image'],
  ['image', INLINE, 'vl_common.message_type_image'],
])('whoever opens a link knows it: %s %s', (type, decryptContent, preview) => {
  const message = newMessage({ messageId: '1', type, decryptContent });
  const isLink = preview === url || preview === decryptContent;
  expect(contentOf(message)).toMatchObject(
    isLink ? { type: 'text', text: preview } : { metadata: {} },
  );
  expect(sessionMessageText(message, (key) => key)).toBe(preview);
});

test('a card of thousands of letters has a short line in the list and in answers', () => {
  const decryptContent = card('3', { title: 'x'.repeat(60_000) });
  const message = newMessage({ messageId: '1', type: 'template', decryptContent });
  expect(sessionMessageText(message, text).length).toBeLessThan(300);
});

test('nobody else can name a file of this device, nor say how long a voice is', () => {
  const content = card('voice', { url: '', fileId: 'voice 1', encrypted: 'k', seconds: 7 });
  const message = newMessage({ messageId: '1', type: 'template', decryptContent: content });
  const shown = (plaintEvent: string) => JSON.stringify(contentOf({ ...message, plaintEvent }));
  expect(shown('')).toMatch(/"voice 1".*"seconds":7/);
  expect(shown('{"id":"1"}')).not.toMatch(/voice 1|seconds/);
});
