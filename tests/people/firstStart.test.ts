import { expect, test } from './people.ts';
import { signUp } from './signUp.ts';

test('somebody new is in a circle, and still there after a reload', async ({ person }) => {
  const page = await person();
  await signUp(page, 'Ada');
  await page.reload();
  await expect(page.getByRole('heading', { name: 'Chats' })).toBeVisible();
});
