/*
 * Times one way through the page, from a tap on the invitation button until a filled SVG path is
 * there.
 */
import { shown, tap } from './painted.ts';
import type { Screen } from './Screen.ts';

export const qrCode: Screen = {
  slowdown: 1,

  async store() {},

  async measure() {
    await shown('h1');
    const start = await tap('Invite friends with a link');
    await shown('main svg path[fill]');
    return [`from a tap to the QR code: ${(performance.now() - start).toFixed(0)} ms`];
  },
};
