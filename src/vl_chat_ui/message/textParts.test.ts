import { expect, test } from 'vitest';
import { textParts } from './textParts.ts';

/** Returns the text with links as `[text]`, with the address if it is another one, and code as `{text}`. */
function marked(text: string): string {
  return textParts(text)
    .map((part) => {
      if (part.kind === 'plain') return part.text;
      if (part.kind === 'code') return `{${part.text}}`;
      const isPlain = part.url === `https://${part.text}` || part.url === part.text;
      return isPlain ? `[${part.text}]` : `[${part.text} → ${part.url}]`;
    })
    .join('');
}

test.each([
  ['See example.com.', 'See [example.com].'],
  ['(https://example.com/a_(b)?c=1&d=%20#e), ok', '([https://example.com/a_(b)?c=1&d=%20#e]), ok'],
  ['HTTP://example.com:8080/!1m2!', '[HTTP://example.com:8080/!1m2]!'],
  ['wait...example.com -example.com', 'wait...[example.com] -[example.com]'],
  ['version 1.2.3, e.g.', 'version [1.2.3], [e.g].'],
  ['nothing here: a@b a. b http://localhost', 'nothing here: a@b a. b http://localhost'],
  ['ftp://example.com/a wss://relay.example.com', 'ftp://example.com/a wss://relay.example.com'],

  ['https://ru.wikipedia.org/wiki/Привет!', '[https://ru.wikipedia.org/wiki/Привет]!'],
  ['пример.рф παράδειγμα.gr', '[пример.рф] [παράδειγμα.gr]'],
  ['وhttps://example.com/مرحبا؟', 'و[https://example.com/مرحبا]؟'],
  ['שלום.קום/נתיב', '[שלום.קום/נתיב]'],
  ['詳しくはhttps://example.com/aを見て', '詳しくは[https://example.com/a]を見て'],
  ['请看example.com。谢谢', '请看[example.com]。谢谢'],
  ['ดูที่example.com/aนะ', 'ดูที่[example.com/a]นะ'],

  [
    'mail -ada+news@example.co.uk.',
    'mail -[ada+news@example.co.uk → mailto:ada+news@example.co.uk].',
  ],
  ['https://example.com/ada@example.com', '[https://example.com/ada@example.com]'],
  ['nostr:npub1qqqqqqqq nostr:npub1qqqqqqqq!', '[nostr:npub1qqqqqqqq] nostr:npub1qqqqqqqq!'],
  ['nostr:nsec1qqqqqqqq nostr:note1', 'nostr:nsec1qqqqqqqq nostr:note1'],

  ['```one``` and\n```\ntwo.com\n```', '{one}and{two.com}'],
  ['glued```no``` ```no```glued', 'glued```no``` ```no```glued'],
])('%s', (text, expected) => {
  expect(marked(text)).toBe(expected);
});

test('of a thousand links the first ones can be tapped', () => {
  const text = 'a.com '.repeat(1000);
  expect(marked(text)).toBe(`${'[a.com] '.repeat(50)}${'a.com '.repeat(950)}`);
});

test('no text takes long, whatever it is made of', () => {
  const pieces = [
    'a',
    'a.',
    'a..',
    'a-',
    'a--',
    'a+',
    'a@',
    'a.b@',
    'a.b/,',
    'a.b/(',
    '-',
    ' ```a',
  ];
  for (const piece of [...pieces, 'https://', 'nostr:npub1', 'مرحبا ']) {
    const text = piece.repeat(300_000 / piece.length);
    const start = performance.now();
    textParts(text);
    expect(performance.now() - start, piece).toBeLessThan(5000);
  }
});
