import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { finger } from '../../../tests/support/finger.ts';
import { showWidget } from '../../../tests/support/showWidget.tsx';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { FileServerModel } from '../../vl_common/files/FileServerModel.ts';
import { NavigatorView } from '../../vl_common/navigator/NavigatorView.tsx';
import { VLNavigator } from '../../vl_common/navigator/VLNavigator.ts';
import { AppContext, type VLApp } from '../../vl_common/VLApp.ts';
import { FileServerPage } from './FileServerPage.tsx';

const SERVER = 'https://files.example';

/** Somebody in a circle, with a network of the test's own. */
async function showPage(httpFetch: (url: string, request: RequestInit) => Promise<Response>) {
  const { overlays, localized, draw } = await showWidget(null);
  await localized.registerLocale('vl_usercenter');
  const navigator = new VLNavigator(overlays);
  let stored: FileServerModel[] = [];
  const choose = vi.fn(async () => {});
  const fileServers = {
    choose,
    fetch: async () => stored,
    create: async (server: FileServerModel) => {
      stored = [...stored, { ...server, id: stored.length + 1 }];
    },
    delete: async (id: number) => {
      stored = stored.filter((server) => server.id !== id);
    },
  };
  const current = new ValueNotifier({ selectedFileServerUrl: '' });
  const core = { circleConfig: { current } };
  const client = {
    filesOf: () => ({ fileServers }),
    host: {},
    login: { state: new ValueNotifier({ core }) },
    needs: { httpFetch, operator: {} },
  };
  const app = { client, navigator, overlays, localized } as unknown as VLApp;
  void navigator.pushPage(<FileServerPage />, 'noAnimation');
  draw(
    <AppContext value={app}>
      <NavigatorView navigator={navigator} />
    </AppContext>,
  );
  return { choose, navigator, storedServers: () => stored };
}

const tap = (name: string) => page.getByRole('button', { name, exact: true }).click();

async function type(address: string): Promise<void> {
  await page.getByRole('textbox', { name: 'Address' }).fill(address);
  await tap('Done');
}

test('a server is chosen once it has been checked, and what was typed stays until then', async () => {
  const answers = [new Error('offline'), '<html>', '{"api_url":"https://files.example/api"}'];
  const { choose } = await showPage(async () => {
    const answer = answers.shift();
    if (answer instanceof Error) throw new TypeError('Failed to fetch');
    return new Response(answer);
  });
  await tap('Add file server');
  await tap('NIP-96');
  await type('ftp://files.example');
  await expect.element(page.getByText('a file server with https://')).toBeVisible();
  await type(` ${SERVER} `);
  await expect.element(page.getByText('or it lets no other website in')).toBeVisible();
  await tap('Done');
  await expect.element(page.getByText('This isn’t a NIP-96 server')).toBeVisible();
  await tap('Done');
  await expect.element(page.getByRole('radio', { name: SERVER })).toBeChecked();
  expect(choose).toHaveBeenLastCalledWith(SERVER);

  await tap('Add file server');
  await tap('Blossom');
  await type(SERVER);
  await expect.element(page.getByText('You already have this file server')).toBeVisible();
  await tap('Back');

  await tap('Edit');
  await tap('Remove');
  await expect.element(page.getByRole('radio', { name: 'Automatic' })).toBeChecked();
  expect(choose).toHaveBeenLastCalledWith('');

  for (const address of [SERVER, `${SERVER}/2`]) {
    await tap('Add file server');
    await tap('Blossom');
    await type(address);
    await expect.element(page.getByRole('radio', { name: address }).last()).toBeChecked();
  }
});

test('a double tap begins to edit the list, and another one removes one server, not the next one too', async () => {
  const { storedServers } = await showPage(async () => new Response());
  for (const address of [SERVER, `${SERVER}/2`, `${SERVER}/3`]) {
    await tap('Add file server');
    await tap('Blossom');
    await type(address);
    await expect.element(page.getByRole('radio', { name: address }).last()).toBeChecked();
  }
  const edit = centreOf(page.getByRole('button', { name: 'Edit' }).element());
  for (let taps = 0; taps < 2; taps++) await finger.tap(edit);
  const first = centreOf(page.getByRole('button', { name: 'Remove' }).first().element());
  await finger.tap(first);
  await expect.poll(() => storedServers().length).toBe(2);
  await expect.poll(() => page.getByRole('button', { name: 'Remove' }).elements().length).toBe(2);
  await finger.tap(first);
  await tap('Done');
  expect(storedServers()).toHaveLength(2);
});

test('who leaves while a server is checked does not get it', async () => {
  const signals: (AbortSignal | null | undefined)[] = [];
  const { navigator, storedServers } = await showPage((_, { signal }) => {
    signals.push(signal);
    return new Promise((_, reject) =>
      signal?.addEventListener('abort', () => reject(signal.reason)),
    );
  });
  await tap('Add file server');
  await tap('NIP-96');
  await type(SERVER);
  await expect.element(page.getByRole('button', { name: 'Checking the server…' })).toBeDisabled();
  await navigator.goBack();
  await vi.waitFor(() => expect(signals.map((signal) => signal?.aborted)).toEqual([true]));
  expect(storedServers()).toEqual([]);
});

function centreOf(element: Element) {
  const { x, y, width, height } = element.getBoundingClientRect();
  return { x: x + width / 2, y: y + height / 2 };
}
