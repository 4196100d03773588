import { expect, test } from 'vitest';
import { avatarGradient } from './avatarGradient.ts';
import { avatarInitials } from './avatarInitials.ts';

test.each([
  ['  Anna   Maria  Lopez ', 'AL'],
  ['noor', 'N'],
  ['李雷', '李'],
  ['𠮷野 家', '𠮷家'], // outside of the first 65,536 characters
  ['हिना खान', 'हिखा'], // a letter with its vowel sign is one character
  ['é́milie', 'É́'],
  ['🎉 Party (2024)', 'P2'],
  ['🎉🎉', ''],
  ['', ''],
])('"%s" has the initials "%s"', (name, initials) => {
  expect(avatarInitials(name)).toBe(initials);
});

test('a person keeps the colours that other devices show', () => {
  const second = avatarGradient('a');
  expect(second).toBe('linear-gradient(#efcdd1, #de8c97)');
  expect(avatarGradient('ab')).toBe(second);
  expect(avatarGradient('')).toBe('linear-gradient(#bdc3c7, #2c3e50)');
  // longer than a number holds exactly
  expect(avatarGradient('f'.repeat(63))).toBe('linear-gradient(#fceabb, #f8b500)');
});
