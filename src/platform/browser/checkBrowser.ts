import { Failure } from '../Failure.ts';

/** Fails where nobody could use the app: in an old browser, and in a private window that keeps no files. */
export async function checkBrowser(): Promise<void> {
  if (!(await isNewEnough())) {
    throw new Failure('OldBrowserError', 'The browser lacks what the app is built on');
  }
  await navigator.storage.getDirectory().catch((cause) => {
    throw new Failure('PrivateWindowError', 'The browser keeps no files here', { cause });
  });
}

/**
 * Returns whether the browser has what came last of all that the app needs: keys of these kinds in Chrome, films that
 * tell of their frames in Firefox, and signals that unite others in Safari. The README names the first versions.
 */
async function isNewEnough(): Promise<boolean> {
  const hasFunctions =
    'any' in AbortSignal && 'requestVideoFrameCallback' in HTMLVideoElement.prototype;
  const keys = [
    crypto.subtle.generateKey('Ed25519', false, ['sign']),
    crypto.subtle.generateKey('X25519', false, ['deriveBits']),
  ];
  const hasKeys = await Promise.all(keys).then(
    () => true,
    () => false,
  );
  return hasFunctions && hasKeys;
}
