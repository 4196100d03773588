import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { showWidget } from '../../../tests/support/showWidget.tsx';
import { Circle, CircleType } from '../../chatcore/circle/Circle.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { LoginState } from '../login/LoginState.ts';
import { TorNetworkHelper } from '../network/TorNetworkHelper.ts';
import type { VLApp } from '../VLApp.ts';
import { CircleJoinUtils } from './CircleJoinUtils.tsx';

const LOCAL = 'ws://local';

/** Reaches all relays but those with "gone" in their address. */
async function openSocket(url: string): Promise<WebSocket> {
  const socket = { close() {} } as WebSocket;
  setTimeout(() => {
    if (url.includes('gone')) socket.onclose?.(new CloseEvent('close'));
    else socket.onopen?.(new Event('open'));
  });
  return socket;
}

async function showDialog(
  open: (utils: CircleJoinUtils) => Promise<boolean>,
  currentCircle?: Circle,
) {
  const { overlays, localized } = await showWidget(<button type="button">Opener</button>);
  const joinCircle = vi.fn(async () => {});
  const state = new ValueNotifier<LoginState>({});
  const client = {
    login: { state, joinCircle, currentCircle },
    tor: new TorNetworkHelper(undefined),
    needs: { openSocket, operator: { presetRelays: { varlo: LOCAL } } },
  };
  const pushPage = vi.fn(async () => {});
  const app = { client, overlays, localized, navigator: { pushPage } } as unknown as VLApp;
  const answer = open(new CircleJoinUtils(app));
  return { answer, joinCircle, pushPage };
}

test('who needs a circle is led to one, also without knowing any', async () => {
  const { answer, joinCircle, pushPage } = await showDialog((utils) =>
    utils.showJoinCircleGuideDialog(),
  );
  await page.getByRole('button', { name: 'Join a circle' }).click();
  await page.getByRole('button', { name: 'What is a circle?' }).click();
  await expect.poll(() => pushPage).toHaveBeenCalledOnce();
  await page.getByRole('button', { name: 'varlo' }).click();
  await page.getByRole('button', { name: 'Join', exact: true }).click();
  expect(await answer).toBe(true);
  expect(joinCircle.mock.calls).toEqual([[LOCAL, CircleType.relay]]);
});

test('an address that leads nowhere is not joined unless people want it', async () => {
  const { answer, joinCircle } = await showDialog((utils) => utils.showJoinCircleDialog());
  const field = page.getByRole('textbox');
  const tryAddress = async (address: string) => {
    await field.fill(address);
    await userEvent.keyboard('{Enter}');
  };
  await tryAddress('relay.example');
  await expect.element(page.getByText('a relay starts with wss://')).toBeVisible();
  await tryAddress('wss://');
  await expect.element(page.getByText('the name of the server is missing')).toBeVisible();
  await tryAddress('wss://one.example, wss://two.example');
  await expect.element(page.getByText('Enter only one address')).toBeVisible();
  await tryAddress('wss://gone');
  await page.getByRole('button', { name: 'Cancel' }).click();
  await expect.element(page.getByText('You haven’t joined')).toBeVisible();
  expect(joinCircle).not.toHaveBeenCalled();
  await tryAddress(' wss://gone ');
  await page.getByRole('button', { name: 'Join anyway' }).click();
  expect(await answer).toBe(true);
  expect(joinCircle.mock.calls).toEqual([['wss://gone', CircleType.relay]]);
});

test('whoever is among people nearby already is told so', async () => {
  const nearby = Circle.from({ name: 'meshchat', relayUrl: '', type: CircleType.meshchat });
  const { joinCircle } = await showDialog((utils) => utils.showJoinCircleDialog(), nearby);
  await page.getByRole('textbox').fill('meshchat');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByText('You’re already in a Bluetooth circle')).toBeVisible();
  expect(joinCircle).not.toHaveBeenCalled();
});
