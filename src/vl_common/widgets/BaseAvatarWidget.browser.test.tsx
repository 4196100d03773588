import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { showWidget } from '../../../tests/support/showWidget.tsx';
import { ConnectStatus } from '../../chatcore/common/network/ConnectStatus.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { PictureSource } from '../files/Pictures.ts';
import { AppContext, type VLApp } from '../VLApp.ts';
import { BaseAvatarWidget } from './BaseAvatarWidget.tsx';

const PICTURE = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>';

test('initials stand for a stranger, for a picture until it is there, and for a file that is none', async () => {
  const circleRelayStatus = new ValueNotifier<ConnectStatus>(ConnectStatus.closed);
  const show = vi.fn(async ({ url }: PictureSource) => {
    if (circleRelayStatus.value !== ConnectStatus.open) throw new Error('offline');
    return url;
  });
  const pictures = {
    show: (source: PictureSource) => ({ address: show(source), see() {}, leave() {} }),
  };
  const strangers = new ValueNotifier(new Set());
  const client = {
    login: { state: new ValueNotifier({ core: { groups: { strangers } } }) },
    hub: { circleRelayStatus },
    filesOf: () => ({ pictures }),
  };
  const avatar = (picture: string) => (
    <AppContext value={{ client } as unknown as VLApp}>
      <BaseAvatarWidget
        size="40px"
        name="Ann Lee"
        id="ann"
        picture={picture}
        defaultImage="icon_user_default"
      />
    </AppContext>
  );
  strangers.value = new Set(['ann']);
  const { draw } = await showWidget(avatar(PICTURE));
  const shown = () => document.querySelector('img')?.getAttribute('src');
  await expect.element(page.getByText('AL')).toBeVisible();
  expect(show).not.toHaveBeenCalled();
  strangers.value = new Set();
  await expect.poll(() => show.mock.calls.length).toBe(1);
  await expect.element(page.getByText('AL')).toBeVisible();
  circleRelayStatus.value = ConnectStatus.open;
  await expect.poll(shown).toBe(PICTURE);

  // The download stops in a tunnel, and fails only when the relay is connected again.
  let fail = (_: Error) => {};
  show.mockReturnValueOnce(
    new Promise((_, reject) => {
      fail = reject;
    }),
  );
  draw(avatar(`${PICTURE}#2`));
  await expect.element(page.getByText('AL')).toBeVisible();
  circleRelayStatus.value = ConnectStatus.closed;
  circleRelayStatus.value = ConnectStatus.open;
  fail(new Error('The server does not answer'));
  await expect.poll(shown).toBe(`${PICTURE}#2`);
  draw(avatar('data:image/png;base64,AAAA'));
  await expect.element(page.getByText('AL')).toBeVisible();
  expect(shown()).toBeUndefined();
});
