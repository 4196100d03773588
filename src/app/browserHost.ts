import type { AlgorithmTasks } from '../chatcore/common/thread/AlgorithmTasks.ts';
import { ThreadPoolManager } from '../chatcore/common/thread/ThreadPoolManager.ts';
import { BrowserFiles } from '../platform/browser/BrowserFiles.ts';
import { BrowserPreferences } from '../platform/browser/BrowserPreferences.ts';
import { endWhenLeft } from '../platform/browser/endWhenLeft.ts';
import type { FileTasks } from '../platform/browser/fileTasks.ts';
import type { Microphone } from '../platform/browser/Microphone.ts';
import { openPicture } from '../platform/browser/openPicture.ts';
import { safePlace } from '../platform/browser/safePlace.ts';
import type { VoiceFile } from '../platform/browser/VoiceFile.ts';
import { xhrUpload } from '../platform/browser/xhrUpload.ts';
import type { LocalPushKit } from '../platform/LocalPushKit.ts';
import { WorkerThread } from '../platform/threads/WorkerThread.ts';
import { newAvatar } from '../vl_common/files/newAvatar.ts';
import type { Host } from './Host.ts';
import type { SecretTasks } from './workers/secretTasks.ts';
import type { StorageTasks } from './workers/storageTasks.ts';

/** In milliseconds. A worker without work ends after this time: starting it again takes less than people notice. */
const PATIENCE = 3000;
/** In milliseconds. The worker that checks events stays while people write to each other. */
const LONG_PATIENCE = 30_000;

/** Returns the browser's host. Its slow work is done by workers, so that the main thread is free to draw. */
export function browserHost(): Host {
  // The bundler finds a worker only when it is written exactly like this.
  const startStorage = () =>
    endWhenLeft(
      new Worker(new URL('./workers/storageWorker.ts', import.meta.url), {
        type: 'module',
        name: import.meta.env.DEV ? location.search : '', // may ask for a trace of all events
      }),
    );
  const startEvents = () =>
    new Worker(new URL('./workers/eventWorker.ts', import.meta.url), { type: 'module' });
  const startAlgorithms = () =>
    new Worker(new URL('./workers/algorithmWorker.ts', import.meta.url), { type: 'module' });
  const startVoice = () =>
    new Worker(new URL('./workers/voiceWorker.ts', import.meta.url), { type: 'module' });
  // This worker also writes files, since it has just made them smaller or locked them.
  const algorithms = new WorkerThread<AlgorithmTasks & FileTasks>(startAlgorithms, PATIENCE);
  const voiceFile = new WorkerThread<VoiceFile>(startVoice).tasks;
  let microphone: Microphone | undefined;
  const findMicrophone = async () => {
    const { Microphone } = await import('../platform/browser/Microphone.ts');
    microphone ??= new Microphone(voiceFile);
    return microphone;
  };
  const storage = new WorkerThread<StorageTasks & SecretTasks>(startStorage).tasks;
  return {
    threads: new ThreadPoolManager(new WorkerThread(startEvents, LONG_PATIENCE), algorithms),
    storage,
    connections: {
      openSocket: (url) => new WebSocket(url),
      httpFetch: async (url, request) => fetch(elsewhere(url), request),
      httpUpload: async (url, upload) => xhrUpload(elsewhere(url), upload),
    },
    async openLine(...call) {
      const { browserLines } = await import('../platform/browser/browserLines.ts');
      return browserLines()(...call);
    },
    files: new BrowserFiles(algorithms.tasks.writeFile),
    openPicture: openPicture(algorithms.tasks.drawWithin),
    prepareToRecord() {
      findMicrophone()
        .then((found) => found.prepare())
        .catch(console.error); // a recording tries again
    },
    recordVoice: async () => (microphone ?? (await findMicrophone())).record(),
    openVoice: (file) => voiceFile.open(file),
    async serveParts(file) {
      const { serveParts } = await import('../platform/browser/serveParts.ts');
      return serveParts(file);
    },
    newAvatar,
    openPushKit: 'Notification' in globalThis ? openPushKit : undefined,
    preferences: new BrowserPreferences(),
    safePlace: safePlace(),
    secureStore: {
      get: storage.getSecret,
      set: storage.setSecret,
      remove: storage.removeSecret,
    },
  };
}

/**
 * Returns the address. Others may have named it: if it were one of the app's own parts, and not there, the service worker
 * would believe that this version is gone, and start the app anew.
 */
function elsewhere(address: string): string {
  const { origin, pathname } = new URL(address);
  if (origin === location.origin && pathname.startsWith('/assets/'))
    throw new Error('This is the place of the app');
  return address;
}

async function openPushKit(): Promise<LocalPushKit> {
  const { BrowserPushKit } = await import('../platform/browser/BrowserPushKit.ts');
  return new BrowserPushKit();
}
