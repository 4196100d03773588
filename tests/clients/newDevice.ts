import { setMaxListeners } from 'node:events';
import WebSocket from 'ws';
import type { Host } from '../../src/app/Host.ts';
import { algorithmTasks } from '../../src/app/workers/algorithmTasks.ts';
import { storageTasks } from '../../src/app/workers/storageTasks.ts';
// The app loads this module late. The first test that enters a circle would wait too long for it.
import '../../src/mls/worker/initNostrMls.ts';
import { ThreadPoolManager } from '../../src/chatcore/common/thread/ThreadPoolManager.ts';
import { tasks } from '../../src/nostr/worker/tasks.ts';
import { sqliteStore } from '../../src/platform/sqlite/sqliteStore.ts';
import { offer } from '../../src/platform/threads/remote.ts';
import { WorkerThread } from '../../src/platform/threads/WorkerThread.ts';
import { memoryFiles } from '../support/memoryFiles.ts';
import { memoryPreferences } from '../support/memoryPreferences.ts';
import { memorySecureStore } from '../support/memorySecureStore.ts';

// Each feed of a circle listens for the end of the stay. Node would warn about so many listeners.
setMaxListeners(100);

/** Tests have no workers, but the same ports: data that could not be copied to a worker fails here, too. */
export function newDevice(): Host {
  const databases = sqliteStore('');
  return {
    threads: new ThreadPoolManager(thread(tasks), thread({ ...algorithmTasks, ...drawing })),
    storage: thread(storageTasks(() => databases)).tasks,
    connections: { openSocket, httpFetch: fetch, httpUpload: fetch },
    openLine: async () => {
      throw new Error('Nobody calls with this device');
    },
    files: memoryFiles(),
    openPicture: async (file) => URL.createObjectURL(file),
    prepareToRecord: () => {},
    recordVoice: async () => {
      throw new Error('There is no microphone');
    },
    openVoice,
    serveParts: async (film) => {
      const watched = await new Response(await film.read(0, film.size)).blob();
      return { address: URL.createObjectURL(watched), close: () => {} };
    },
    newAvatar: async (photo) =>
      new File([photo], `avatar_${crypto.randomUUID()}.png`, { type: 'image/png' }),
    preferences: memoryPreferences(),
    secureStore: memorySecureStore(),
  };
}

/** A file that begins like this is a sound of the length that it names. */
async function openVoice(file: Blob) {
  const [, seconds] = /^voice (\d+)/.exec(await file.text()) ?? [];
  if (!seconds) throw new Error('There is no sound in it');
  return { file, seconds: Number(seconds) };
}

/** Nothing here can draw. What begins like this is a photo of the size that it says, or a film of that length. */
const drawing = {
  async reducePhoto(file: Blob) {
    const [, width, height] = /^photo (\d+)x(\d+)/.exec(await file.text()) ?? [];
    if (!width) throw new Error('This is no photo');
    return { file, width: Number(width), height: Number(height) };
  },
  async lookAtFilm(film: Blob) {
    const [, seconds] = /^film (\d+)/.exec(await film.text()) ?? [];
    if (!seconds) throw new Error('This is no film');
    return { width: 40, height: 30, seconds: Number(seconds), still: new Blob(['a still']) };
  },
  reduceFilm: async (film: Blob) => film,
};

function thread<Tasks extends object>(tasks: Tasks): WorkerThread<Tasks> {
  return new WorkerThread(() => {
    const { port1, port2 } = new MessageChannel();
    offer(tasks, port1);
    return Object.assign(port2, { terminate: () => port2.close() });
  });
}

function openSocket(url: string): globalThis.WebSocket {
  const socket = new WebSocket(url);
  socket.on('error', () => {}); // a browser's socket only closes
  return socket as unknown as globalThis.WebSocket;
}
