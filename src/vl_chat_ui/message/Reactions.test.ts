import { createElement } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { Reactions } from './Reactions.tsx';

const draw = (...signs: string[]) => {
  const reactions = signs.map((content) => ({ content, authors: ['ann'] }));
  return renderToStaticMarkup(createElement(Reactions, { reactions }));
};

test.each([
  ['+', '❤️'],
  ['🎉', '🎉'],
  ['__proto__', '__proto__'],
  ['constructor', 'constructor'],
])('the reaction "%s" is shown as %s', (content, sign) => {
  expect(draw(content)).toContain(`>${sign}</span>`);
});

test('of very many different reactions the first few are shown, and a number', () => {
  const html = draw(...Array.from({ length: 1500 }, (_, i) => `${i}`));
  expect(html.replace(/<[^>]+>/g, ' ').match(/\S+/g)).toEqual([...'012345', '+1494']);
});
