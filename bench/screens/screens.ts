import './withoutServiceWorker.ts';
import { generate64RandomHexChars } from '../../src/nostr/Keychain.ts';
import { chatList } from './chatList.ts';
import { manyChats } from './manyChats.ts';
import { qrCode } from './qrCode.ts';
import type { Screen } from './Screen.ts';
import { startChat } from './startChat.ts';

const started = import('../../src/app/main.tsx');

const screens: Record<string, Screen> = { chatList, manyChats, startChat, qrCode };

function find(name: string): Screen {
  const screen = screens[name];
  if (!screen) throw new Error(`There is no screen "${name}"`);
  return screen;
}

Object.assign(globalThis, {
  names: Object.keys(screens),

  async store(name: string, relay: string): Promise<void> {
    const { app } = await started;
    const { login } = app.client;
    await login.loginWithPrivateKey(generate64RandomHexChars());
    await login.joinCircle(relay);
    const { core } = login.state.value;
    if (!core) throw new Error('Not in a circle');
    await find(name).store(core, app);
  },

  async measure(name: string): Promise<string[]> {
    const { app } = await started;
    return find(name).measure(app);
  },
});
