import { expect, test, vi } from 'vitest';
import { ImagePickerUtils } from './ImagePickerUtils.ts';

test('the field for files is part of the page until people have chosen: iPhones forget others', async () => {
  const click = vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(() => {});
  const chosen = ImagePickerUtils.pickImages();
  click.mockRestore();
  const field = document.querySelector('input');
  expect(field).not.toBeNull();
  field?.dispatchEvent(new Event('cancel'));
  expect(await chosen).toEqual([]);
  expect(document.querySelector('input')).toBeNull();
});
