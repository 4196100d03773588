/*
 * Puts the names of the screens and three functions on the global object, where a script that
 * drives the browser can call them. All three find their screen through `load`, and `store` and
 * `measure` share the one app that starts with this module. The import of
 * `withoutServiceWorker.ts` has to stay static, because it must replace `register` before the app
 * runs.
 */
import './withoutServiceWorker.ts';
import type { Conditions, Screen } from './Screen.ts';
import { signIn } from './signIn.ts';

/**
 * Static imports are evaluated before this line, so the app already meets the replaced `register`.
 * Later calls await this promise instead of starting the app again.
 */
const started = import('../../src/app/main.tsx');

/** Each screen is loaded when it is measured, or the app would start with all of them. */
const screens: Record<string, () => Promise<Screen>> = {
  firstScreen: async () => (await import('./firstScreen.ts')).firstScreen,
  chatList: async () => (await import('./chatList.ts')).chatList,
  openChat: async () => (await import('./openChat.ts')).openChat,
  photos: async () => (await import('./photos.ts')).photos,
  conversation: async () => (await import('./conversation.ts')).conversation,
  busyGroup: async () => (await import('./busyGroup.ts')).busyGroup,
  manyChats: async () => (await import('./manyChats.ts')).manyChats,
  notices: async () => (await import('./notices.ts')).notices,
  avatars: async () => (await import('./avatars.ts')).avatars,
  photo: async () => (await import('./photo.tsx')).photo,
  receivedPhoto: async () => (await import('./receivedPhoto.ts')).receivedPhoto,
  photoChat: async () => (await import('./photoChat.ts')).photoChat,
  flick: async () => (await import('./flick.ts')).flick,
  film: async () => (await import('./film.ts')).film,
  crowd: async () => (await import('./crowd.ts')).crowd,
  groupPage: async () => (await import('./groupPage.ts')).groupPage,
  startChat: async () => (await import('./startChat.ts')).startChat,
  qrCode: async () => (await import('./qrCode.ts')).qrCode,
  sheet: async () => (await import('./sheet.tsx')).sheet,
  settings: async () => (await import('./settings.ts')).settings,
  share: async () => (await import('./share.ts')).share,
  voice: async () => (await import('./voice.ts')).voice,
};

function load(name: string): Promise<Screen> {
  const screen = screens[name];
  // The callers are async, so an unknown name reaches them as a rejected promise.
  if (!screen) throw new Error(`There is no screen "${name}"`);
  return screen();
}

Object.assign(globalThis, {
  names: Object.keys(screens),

  async store(name: string, relay: string): Promise<void> {
    const { store } = await load(name);
    // A screen without a `store` needs no account, so nobody is signed in for it.
    if (!store) return;
    const { app, launch } = await started;
    await launch;
    const core = await signIn(app, relay);
    await store(core, app);
    await core.circle.database.flush(); // the browser is closed at once
  },

  async conditions(name: string): Promise<Conditions> {
    // Fills in what a screen leaves out: `settings` names no slowdown and gets 4, while `qrCode`
    // asks for 1. `network` has no default and may be undefined.
    const { slowdown = 4, starts = 1, hasMemory = false, network } = await load(name);
    return { slowdown, starts, hasMemory, network };
  },

  // Unlike `store`, this does not await `launch`: the screen itself waits for the elements that it
  // needs.
  async measure(name: string): Promise<string[]> {
    const { measure } = await load(name);
    const { app } = await started;
    return measure(app);
  },
});
