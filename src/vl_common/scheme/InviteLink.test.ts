import { expect, test } from 'vitest';
import { InviteLink } from './InviteLink.ts';

const HOST = 'sovna.example';
const ORIGIN = `https://${HOST}`;
const relay = 'wss://relay.example/demo';
const pubkey = 'ab'.repeat(32);
const eventid = '01'.repeat(32);

test.each<[string, InviteLink]>([
  [
    'code=a%20b%26c&relay=wss%3A%2F%2Frelay.example%2Fdemo',
    { type: 'circle', code: 'a b&c', relay },
  ],
  [
    `keypackage=CMP:AAH-_w==&pubkey=${pubkey}&relay=wss%3A%2F%2Frelay.example%2Fdemo`,
    { type: 'oneTime', keypackage: '0001feff00'.slice(0, 8), pubkey, relay },
  ],
  [
    `eventid=${eventid}&relay=wss%3A%2F%2Frelay.example%2Fdemo`,
    { type: 'permanent', eventid, relay },
  ],
])('?%s', (query, link) => {
  expect(InviteLink.read(`${ORIGIN}/sovna/invite?${query}`, ORIGIN)).toEqual(link);
  expect(InviteLink.read(InviteLink.write(ORIGIN, link), ORIGIN)).toEqual(link);
});

test.each([
  [`sovna://invite?code=x&relay=${relay}/`, true],
  [`https://www.${HOST}/vesk/invite?code=x&relay=${relay}`, true],
  [`${ORIGIN}/s/invite?code=x&pubkey=${pubkey}&keypackage=00&relay=${relay}`, true],
  [`${ORIGIN}/sovna/invite/?code=x&relay=${relay}`, true],
  [`${ORIGIN}/s/invited?code=x&relay=${relay}`, false],
  [`https://evil.example/${HOST}/s/invite?code=x&relay=${relay}`, false],
  [`${ORIGIN}.evil.example/s/invite?code=x&relay=${relay}`, false],
  [`http://${HOST}/s/invite?code=x&relay=${relay}`, false],
  [`${ORIGIN}/s/invite?code=x`, false],
  [`${ORIGIN}/s/invite?code=x&relay=javascript:alert(1)`, false],
  [`${ORIGIN}/s/invite?code=x&relay=wss:`, false],
  [`${ORIGIN}/s/invite?keypackage=00&relay=${relay}`, false],
  ['npub1abc', false],
])('%s', (text, isInvitation) => {
  const link = isInvitation ? { type: 'circle', code: 'x', relay } : undefined;
  expect(InviteLink.read(text, ORIGIN)).toEqual(link);
});

test.each([
  [(link: string) => `Join us: ${link}. See you on Monday!`],
  [(link: string) => `\n${link}\n\nSent from my phone`],
])('the link is found in a message that was copied whole', (message) => {
  const link = InviteLink.write(ORIGIN, { type: 'circle', code: 'x', relay });
  expect(InviteLink.findIn(message(link), ORIGIN)).toBe(link);
  expect(InviteLink.findIn('npub1abc', ORIGIN)).toBe('npub1abc');
});
