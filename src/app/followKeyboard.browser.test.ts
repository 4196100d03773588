import '../vl_theme/theme.css';
import { expect, onTestFinished, test } from 'vitest';
import { followKeyboard } from './followKeyboard.ts';

test('the whole app stays in view above a keyboard that covers the page and moves it', () => {
  const view = window.visualViewport;
  if (!view) throw new Error('This browser says nothing of keyboards');
  const root = Object.assign(document.createElement('div'), { id: 'root' });
  document.body.append(root);
  onTestFinished(() => root.remove());
  const place = () => {
    const { top, height } = root.getBoundingClientRect();
    return { top, height };
  };
  const before = place();
  followKeyboard();

  Object.defineProperties(view, {
    height: { value: before.height - 100, configurable: true },
    pageTop: { value: 80, configurable: true },
  });
  view.dispatchEvent(new Event('resize'));
  expect(place()).toEqual({ top: 80, height: before.height - 100 });

  Reflect.deleteProperty(view, 'height');
  Reflect.deleteProperty(view, 'pageTop');
  view.dispatchEvent(new Event('resize'));
  expect(place()).toEqual(before);
});
