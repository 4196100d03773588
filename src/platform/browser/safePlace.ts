import type { SafePlace } from '../SafePlace.ts';

/**
 * Safari deletes all that a page keeps once nobody has opened it for seven days, and so does every other browser of an
 * iPhone, since they are built on it. Only what people have installed stays.
 */
export function safePlace(): SafePlace | undefined {
  const isOfSafari = navigator.vendor.startsWith('Apple');
  const isInstalled = matchMedia('(display-mode: standalone)').matches;
  if (!isOfSafari || isInstalled) return undefined;
  const isMac = navigator.maxTouchPoints === 0; // an iPad calls itself one
  return isMac ? 'dock' : 'homeScreen';
}
