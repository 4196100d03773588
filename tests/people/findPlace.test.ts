import { meet, openChat, write } from './chatting.ts';
import { expect, test } from './people.ts';

test('whoever comes back to many messages begins where they stopped reading', async ({
  person,
}) => {
  const [ada, ben] = await Promise.all([person(), person()]);
  await meet(ada, ben, 'Hello Ada');
  await expect(ada.getByRole('main').last().getByText('Hello Ada')).toBeVisible();
  await ada.getByRole('button', { name: 'Back' }).click();
  await expect(ada.getByRole('textbox', { name: 'Message' })).toBeHidden();
  for (let i = 1; i <= 40; i++) await write(ben, `Message ${i} of 40`);
  await expect(ada.getByRole('listitem').filter({ hasText: 'Message 40 of 40' })).toBeVisible();

  await openChat(ada, 'Ben');
  const message = (i: number) =>
    ada.getByRole('main').last().getByText(`Message ${i} of 40`, { exact: true });
  await expect(message(40)).toBeInViewport();
  const jump = ada.getByRole('button', { name: 'Unread: 40' });
  await expect(jump).toBeVisible();
  await write(ada, 'Sorry, I was away'); // which would lie under the button
  await expect(jump).toBeHidden();
  await message(20).scrollIntoViewIfNeeded();
  await jump.click();
  await expect(message(1)).toBeInViewport();
  await expect(jump).toBeHidden();
});
