import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { showWidget } from '../../../tests/support/showWidget.tsx';
import { Samples } from './CustomPopupMenu.samples.tsx';

test('a long press opens a menu, unless there is nothing in it', async () => {
  const { overlays } = await showWidget(<Samples />);
  const menu = page.getByRole('button', { name: 'Anything' });
  await page.getByText('I have no menu').click({ button: 'right' });
  expect(overlays.isAnyOpen).toBe(false);

  const open = () => page.getByText('Press me long').click({ button: 'right' });
  await open();
  await menu.click();
  await expect.element(menu).not.toBeInTheDocument();
  await open();
  await expect.element(menu).toBeVisible();
  await userEvent.click(document.body, { position: { x: 300, y: 300 } });
  await expect.element(menu).not.toBeInTheDocument();
  expect(overlays.isAnyOpen).toBe(false);
});
