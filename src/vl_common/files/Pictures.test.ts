import { resolveObjectURL } from 'node:buffer';
import { expect, vi } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { encryptFile } from '../../chatcore/common/thread/fileEncryption.ts';
import { Pictures } from './Pictures.ts';

const KEY = 'a1'.repeat(32);
const NONCE = '0f'.repeat(16);
const LARGEST = 10_485_760;

const textAt = (address: string) => resolveObjectURL(address)?.text();

test('a locked picture opens with its own key only, whoever tried before', async ({ ann }) => {
  const { imageCache, pictures } = ann.client.filesOf(ann.core);
  const url = 's3://circles/images/1';
  await imageCache.putFile(url, await encryptFile(new Blob(['a photo']), KEY, NONCE));
  const show = (decryptKey: string) => pictures.show({ url, decryptKey, decryptNonce: NONCE });
  await expect(show('b2'.repeat(32)).address).rejects.toThrow();
  expect(await textAt(await show(KEY).address)).toBe('a photo');
});

test('a picture that was put into the cache here opens by its name', async ({ ann }) => {
  const { imageCache, pictures } = ann.client.filesOf(ann.core);
  await imageCache.putFile('photo 1', await encryptFile(new Blob(['a photo']), KEY, NONCE));
  const show = (source: { url: string; fileId?: string }) =>
    pictures.show({ ...source, decryptKey: KEY, decryptNonce: NONCE }).address;
  expect(await textAt(await show({ url: '', fileId: 'photo 1' }))).toBe('a photo');
  await expect(show({ url: '', fileId: 'photo 2' })).rejects.toThrow();
  await expect(show({ url: 'photo 1' })).rejects.toThrow();
});

test('a picture that has just been made here is shown without reading it again', async ({
  ann,
}) => {
  const { pictures } = ann.client.filesOf(ann.core);
  const source = { url: '', fileId: 'photo 1', decryptKey: KEY, decryptNonce: NONCE };
  pictures.show(source, new Blob(['a photo'])).leave();
  expect(await textAt(await pictures.show(source).address)).toBe('a photo');
});

test('pictures leave the memory some time after the screen, and at the end of the stay', async ({
  ann,
}) => {
  const { films, imageCache } = ann.client.filesOf(ann.core);
  const { threads, openPicture } = ann.client.host;
  const stay = new AbortController();
  const pictures = new Pictures(imageCache, films, threads, openPicture, stay.signal);
  const show = (i: number) =>
    pictures.show({ url: `data:image/png;base64,${btoa(`picture ${i}`)}` });
  const [staying, gone] = [show(0), show(1)];
  const addresses = await Promise.all([staying.address, gone.address]);
  gone.leave();
  const others = Array.from({ length: 20 }, (_, i) => show(i + 2));
  for (const { address, leave } of others) {
    await address;
    leave();
  }
  await vi.waitFor(() => expect(resolveObjectURL(addresses[1])).toBeUndefined());
  expect(await textAt(addresses[0])).toBe('picture 0');
  expect(show(0).address).toBe(staying.address);
  stay.abort();
  await vi.waitFor(() => expect(resolveObjectURL(addresses[0])).toBeUndefined());
  await expect(show(0).address).rejects.toThrow();
});

test('somebody who changes their photo all the time does not use up the data of others', async ({
  ann,
}) => {
  const { pictures } = ann.client.filesOf(ann.core);
  const asked = vi.spyOn(ann.core.circle.needs, 'httpFetch').mockRejectedValue(new Error('Later'));
  const show = (owner: string, i: number) => {
    const source = { url: `https://files.example/${owner}/${i}`, owner, thumbnail: 80 };
    return expect(pictures.show(source).address).rejects.toThrow();
  };
  for (let i = 0; i < 30; i++) await show('bob', i);
  expect(asked).toHaveBeenCalledTimes(10);
  await show('bob', 9); // the network may be back
  await show('cid', 0);
  expect(asked).toHaveBeenCalledTimes(12);
});

test('no picture comes back to the folder of a circle that the user has left', async ({ ann }) => {
  const { imageCache } = ann.client.filesOf(ann.core);
  await ann.leaveCircle();
  await imageCache.putFile('https://files.example/1', new Blob(['a photo']));
  expect(await imageCache.getCacheFile('https://files.example/1')).toBeUndefined();
});

test.for([
  [`data:image/png;base64,${'A'.repeat(((LARGEST + 2) / 3) * 4 - 2)}==`, true],
  [`data:image/png;base64,${'A'.repeat(((LARGEST + 2) / 3) * 4 - 1)}=`, false],
  ['data:text/html;base64,AAAA', false],
  ['file:///etc/passwd', false],
  ['accounts/ann/key', false],
  ['javascript:alert(1)', false],
] as const)('what a message calls a picture: %#', async ([url, isPicture], { ann }) => {
  const { address } = ann.client.filesOf(ann.core).pictures.show({ url });
  const isShown = address.then(
    () => true,
    () => false,
  );
  expect(await isShown).toBe(isPicture);
});
