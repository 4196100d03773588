import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { onlyWithStyle } from '../../../../tests/support/onlyWithStyle.ts';
import { showWidget } from '../../../../tests/support/showWidget.tsx';
import { takeIphone } from '../../../../tests/support/takeIphone.ts';
import { ValueNotifier } from '../../../platform/ValueNotifier.ts';
import { KnSearch } from './KnSearch.tsx';
import styles from './KnTextField.module.css';
import { KnTextField } from './KnTextField.tsx';
import { LoseFocusWrap } from './LoseFocusWrap.tsx';

test('a field belongs to its notifier, and Enter submits it', async () => {
  const text$ = new ValueNotifier('Ada');
  const onSubmitted = vi.fn();
  await showWidget(<KnTextField text$={text$} placeholder="Name" onSubmitted={onSubmitted} />);
  const field = page.getByRole('textbox', { name: 'Name' });
  await expect.element(field).toHaveValue('Ada');
  await field.click();
  await userEvent.keyboard(' Lind{Enter}');
  expect(text$.value).toBe('Ada Lind');
  expect(onSubmitted).toHaveBeenCalledExactlyOnceWith('Ada Lind');
  text$.value = '';
  await expect.element(field).toHaveValue('');
});

test('what we propose makes room for what people type, and their own text stays', async () => {
  const text$ = new ValueNotifier('Ada’s group');
  await showWidget(<KnTextField text$={text$} placeholder="Name" proposal="Ada’s group" />);
  const field = page.getByRole('textbox');
  await field.click();
  await userEvent.keyboard('Picnic');
  expect(text$.value).toBe('Picnic');
  (document.activeElement as HTMLElement).blur();
  await field.click();
  await userEvent.keyboard('!');
  expect(text$.value).toBe('Picnic!');
});

test('Enter that only accepts a suggestion of the keyboard submits nothing', async () => {
  const onSubmitted = vi.fn();
  const text$ = new ValueNotifier('か');
  await showWidget(<KnTextField text$={text$} placeholder="Name" onSubmitted={onSubmitted} />);
  const enter = { key: 'Enter', bubbles: true, cancelable: true };
  const field = page.getByRole('textbox').element();
  field.dispatchEvent(new KeyboardEvent('keydown', { ...enter, isComposing: true }));
  field.dispatchEvent(new KeyboardEvent('keydown', { ...enter, keyCode: 229 }));
  expect(onSubmitted).not.toHaveBeenCalled();
  field.dispatchEvent(new KeyboardEvent('keydown', enter));
  expect(onSubmitted).toHaveBeenCalledOnce();
});

test.each(['Chromium', 'Safari'])(
  'a long text goes on in new lines, and the field grows, as in %s',
  async (browser) => {
    if (browser === 'Safari') onlyWithStyle('field-sizing: fixed'); // before version 26.2
    const text$ = new ValueNotifier('one');
    const onSubmitted = vi.fn();
    await showWidget(
      <KnTextField text$={text$} placeholder="About" maxLines={3} onSubmitted={onSubmitted} />,
    );
    const field = page.getByRole('textbox');
    const height = () => field.element().clientHeight;
    const oneLine = height();
    await field.click();
    await userEvent.keyboard('{End}{Enter}two');
    expect(text$.value).toBe('one\ntwo');
    expect(onSubmitted).not.toHaveBeenCalled();
    await expect.poll(height).toBe(oneLine + 24);
    await userEvent.keyboard('{Enter}3{Enter}4{Enter}5');
    await expect.poll(height).toBe(oneLine + 48);
  },
);

test('a field for secrets asks nobody about what is typed', async () => {
  await showWidget(
    <KnTextField text$={new ValueNotifier('')} placeholder="Private key" isSecret />,
  );
  const field = page.getByRole('textbox').element();
  const attributes = ['autocomplete', 'autocapitalize', 'autocorrect', 'spellcheck'];
  expect(attributes.map((name) => field.getAttribute(name))).toEqual([
    'off',
    'none',
    'off',
    'false',
  ]);
});

test('in a form on an iPhone people see what they filled in where', async () => {
  takeIphone();
  await showWidget(
    <div className={styles.form}>
      <KnTextField text$={new ValueNotifier('wss://relay')} placeholder="Address" />
    </div>,
  );
  const middleOf = (element: Element) => {
    const { top, bottom } = element.getBoundingClientRect();
    return (top + bottom) / 2;
  };
  const field = middleOf(page.getByRole('textbox').element());
  expect(middleOf(page.getByText('Address').first().element())).toBeCloseTo(field, 0);
});

test('a search is cleared with one tap, told once, and typing goes on', async () => {
  const text$ = new ValueNotifier('ada');
  const onChanged = vi.fn();
  await showWidget(<KnSearch text$={text$} placeholder="Search" onChanged={onChanged} />);
  const clear = page.getByRole('button', { name: 'Clear' });
  await clear.click();
  expect(onChanged).toHaveBeenCalledExactlyOnceWith('');
  await expect.element(clear).not.toBeInTheDocument();
  await userEvent.keyboard('noor');
  expect(text$.value).toBe('noor');
});

test('a tap beside a field closes the keyboard, a tap on a button does not', async () => {
  const onTap = vi.fn();
  await showWidget(
    <LoseFocusWrap>
      <KnTextField text$={new ValueNotifier('')} placeholder="Name" />
      <button type="button" onPointerDown={(event) => event.preventDefault()} onClick={onTap}>
        Send
      </button>
      <p>Beside</p>
    </LoseFocusWrap>,
  );
  const field = page.getByRole('textbox');
  await field.click();
  await page.getByText('Send').click();
  expect(onTap).toHaveBeenCalledOnce();
  await expect.element(field).toHaveFocus();
  await page.getByText('Beside').click();
  await expect.element(field).not.toHaveFocus();
});
