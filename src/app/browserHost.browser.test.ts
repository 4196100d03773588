import { expect, onTestFinished, test, vi } from 'vitest';
import { withResolvers } from '../platform/threads/withResolvers.ts';
import { browserHost } from './browserHost.ts';

/** Collects the workers, and ends them with the test: otherwise the next one could not open the databases. */
function watchWorkers(): Worker[] {
  const workers: Worker[] = [];
  vi.stubGlobal(
    'Worker',
    class extends Worker {
      constructor(...values: ConstructorParameters<typeof Worker>) {
        super(...values);
        workers.push(this);
      }
    },
  );
  onTestFinished(() => {
    vi.unstubAllGlobals();
    for (const worker of workers) worker.terminate();
  });
  return workers;
}

async function openWords(name: string) {
  const word = { name: 'word', columns: { text: 'TEXT' } };
  const database = await browserHost().storage.open(name, 'a1'.repeat(32), [word]);
  return {
    close: () => database.close(),
    add: (text: string) =>
      database.write([{ table: 'word', sql: 'INSERT INTO word VALUES (?)', rows: [[text]] }]),
    read: async () => (await database.read('SELECT text FROM word')).map(({ text }) => text),
  };
}

test('an open database goes on when its worker has broken down', async () => {
  const workers = watchWorkers();
  const { add, read, close } = await openWords('words');
  await add('before');
  workers[0]?.dispatchEvent(new Event('error'));
  await add('after');
  expect(await read()).toEqual(['before', 'after']);
  await close();
});

test('a database whose file is misread is not taken for an empty one', async () => {
  const workers = watchWorkers();
  await (await openWords('misread')).add('still here');
  workers[0]?.terminate();
  await renameFiles('/misread', '/mis?ead');
  await expect(openWords('misread')).rejects.toThrow('cannot be read');
  await renameFiles('/mis?ead', '/misread');
  expect(await (await openWords('misread')).read()).toEqual(['still here']);
});

/** Each file begins with the name of its database. */
async function renameFiles(from: string, to: string): Promise<void> {
  const folder = 'databases/.opaque';
  const { files } = browserHost();
  await navigator.locks.request('databases', async () => {
    for (const name of (await files.list(folder)).files) {
      const content = await files.read(`${folder}/${name}`);
      if ((await content.slice(0, from.length).text()) !== from) continue;
      await files.write(`${folder}/${name}`, new Blob([to, content.slice(from.length)]));
    }
  });
}

test('a page that was just left may hold a file a moment longer than its lock', async () => {
  const workers = watchWorkers();
  await (await openWords('held')).add('still here');
  workers[0]?.terminate();
  await holdOneFile();
  expect(await (await openWords('held')).read()).toEqual(['still here']);
});

/** Holds one file of the databases for half a second. Only workers can open a file like this. */
async function holdOneFile(): Promise<void> {
  const code = `
    const root = await navigator.storage.getDirectory();
    const databases = await root.getDirectoryHandle('databases');
    const { value } = await (await databases.getDirectoryHandle('.opaque')).values().next();
    const open = () => value.createSyncAccessHandle().catch(open);
    const file = await open();
    setTimeout(() => file.close(), 500);
    postMessage('held');`;
  const address = URL.createObjectURL(new Blob([code], { type: 'text/javascript' }));
  const worker = new Worker(address, { type: 'module' });
  await new Promise((resolve) => worker.addEventListener('message', resolve, { once: true }));
}

test('who finds the databases in use gets them once the other tab is closed', async () => {
  watchWorkers();
  const { storage } = browserHost();
  const { promise: otherTab, resolve: closeOtherTab } = withResolvers();
  const inUse = new Promise<void>((resolve) => {
    navigator.locks.request('databases', () => {
      resolve();
      return otherTab;
    });
  });
  await inUse;
  await expect(storage.list()).rejects.toThrow('another tab');
  closeOtherTab();
  expect(await storage.list()).toBeInstanceOf(Array);
});

test('files are there until they or their folder are removed, also in Safari before version 26', async () => {
  watchWorkers();
  const { createWritable } = FileSystemFileHandle.prototype;
  Reflect.deleteProperty(FileSystemFileHandle.prototype, 'createWritable');
  onTestFinished(() => void Object.assign(FileSystemFileHandle.prototype, { createWritable }));
  const { files } = browserHost();
  const write = (path: string, text: string) => files.write(path, new Blob([text]));
  await Promise.all([write('people/ann/a.txt', 'one'), write('people/b.txt', 'two')]);
  await write('people/b.txt', '2');
  expect(await files.list('people')).toEqual({ files: ['b.txt'], folders: ['ann'] });
  expect(await (await files.read('people/b.txt')).text()).toBe('2');

  await files.remove('people/b.txt');
  await expect(files.read('people/b.txt')).rejects.toThrow();
  await files.remove('people');
  await files.remove('people/ann');
  expect(await files.list('people/ann')).toEqual({ files: [], folders: [] });
  await expect(write('people/../ann', 'out of its folder')).rejects.toThrow();
});

test('nobody leads the app to its own parts: it would start anew if one were missing', async () => {
  watchWorkers();
  const { httpFetch, httpUpload } = browserHost().connections;
  for (const path of ['/assets/photo.png', '/x/../assets/photo.png']) {
    const address = location.origin + path;
    await expect(httpFetch(address)).rejects.toThrow('the place of the app');
    const upload = { method: 'POST', body: new Blob() } as const;
    await expect(httpUpload(address, upload)).rejects.toThrow('the place of the app');
  }
});
