import { expect, vi } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { encryptFile } from '../../chatcore/common/thread/fileEncryption.ts';
import { LOCKED_VOICE, Voices } from './Voices.ts';

const KEY = 'a1'.repeat(32);
const NONCE = '0f'.repeat(16);
const spoken = new Blob(['voice 7']);

const lock = (key: string) => encryptFile(spoken, key, NONCE);

test.for([
  { voice: 'ours', mimeType: LOCKED_VOICE, file: () => lock(KEY), seconds: 7 },
  { voice: 'another one in place of ours', mimeType: LOCKED_VOICE, file: () => spoken },
  { voice: 'ours with a wrong key', mimeType: LOCKED_VOICE, file: () => lock('b2'.repeat(32)) },
  { voice: 'a locked one of another client', mimeType: '', file: () => lock(KEY), seconds: 7 },
  { voice: 'an open one of another client', mimeType: '', file: () => spoken, seconds: 7 },
  { voice: 'a web page', mimeType: '', file: () => new Blob(['<!doctype html>']) },
])('what a file server gives is heard or refused: $voice', async (given, { ann }) => {
  const { mimeType, file, seconds } = given;
  const url = 'https://files.example/1';
  await ann.client.filesOf(ann.core).imageCache.putFile(url, await file());
  const source = { url, fileId: '', encrypted: KEY, encryptedNonce: NONCE, mimeType };
  const voices = Voices.of(ann.core, ann.client);
  const opened = await voices.open(source).catch(() => undefined);
  expect(opened?.seconds).toBe(seconds);
  expect(voices.durationOf(source).value).toBe(seconds);
});

test('nobody is asked for a voice at an address that begins with a blank', async ({ ann }) => {
  const fetch = vi.spyOn(ann.core.circle.needs, 'httpFetch').mockResolvedValue(new Response('7'));
  const url = ' https://files.eve.example/1';
  const source = { url, fileId: '', encrypted: KEY, encryptedNonce: NONCE, mimeType: '' };
  await expect(Voices.of(ann.core, ann.client).open(source)).rejects.toThrow();
  expect(fetch).not.toHaveBeenCalled();
});
