import { createElement } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { Reactions } from './Reactions.tsx';

test.each([
  ['+', '❤️'],
  ['🎉', '🎉'],
  ['__proto__', '__proto__'],
  ['constructor', 'constructor'],
])('the reaction "%s" is shown as %s', (content, sign) => {
  const reactions = [{ content, authors: ['ann'] }];
  const html = renderToStaticMarkup(createElement(Reactions, { reactions }));
  expect(html).toContain(`>${sign}</span>`);
});
