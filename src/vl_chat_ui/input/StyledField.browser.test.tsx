import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { showWidget } from '../../../tests/support/showWidget.tsx';
import { Samples } from '../chat/Chat.samples.tsx';

const field = page.getByRole('textbox', { name: 'Message' });
const styled = () =>
  [...field.element().querySelectorAll('span')].map(
    ({ dataset, textContent }) => `${dataset.style}: ${textContent}`,
  );

test('words are styled while people type, and every word can be undone', async () => {
  await showWidget(<Samples />);
  await field.click();
  await userEvent.keyboard('A *b* c{Shift>}{Enter}{/Shift}~d~');
  expect(field.element().textContent).toBe('A *b* c\n~d~');
  expect(styled()).toEqual(['bold: *b*', 'strike: ~d~']);
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(field.element().textContent?.trimEnd()).toBe('A *b* c');
  await userEvent.keyboard('{Control>}zz{/Control}');
  expect(field.element().textContent).toBe('A *b* ');
  await userEvent.keyboard('{Control>}y{/Control}d');
  expect(field.element().textContent).toBe('A *b* cd');

  await userEvent.keyboard('{ArrowLeft}{Shift>}{Enter}{Enter}{/Shift}x{Enter}');
  await expect.element(page.getByText('A *b* c\n\nxd', { exact: false })).toBeVisible();
  expect(field.element().textContent).toBe('');
});
