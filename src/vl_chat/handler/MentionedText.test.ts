import { expect, test } from 'vitest';
import { Nip27 } from '../../nostr/codecs/identifiers/Nip27.ts';
import { encodeMentions, MentionedText } from './MentionedText.ts';

const [ADA, BEN, CEM] = ['a', 'b', 'c'].map((digit) => digit.repeat(64)) as [
  string,
  string,
  string,
];

/** Ada, Ben and Cem, who are all called Kim. */
function threeKims(): MentionedText {
  const typed = new MentionedText();
  for (const pubkey of [ADA, BEN, CEM]) {
    const { length } = typed.text;
    typed.replace(length, length, '@Kim ', [{ start: 0, end: 4, pubkey, relays: [] }]);
  }
  return typed;
}

/** Who is named, in the order of the text. */
const namedIn = ({ text, mentions }: MentionedText) =>
  Nip27.decodeProfileMention(encodeMentions(text, mentions)).map(({ pubkey }) => pubkey);

test.for<[string, string, number, string[]]>([
  ['the first is deleted', '@Kim @Kim ', 0, [BEN, CEM]],
  ['the one in the middle', '@Kim @Kim ', 5, [ADA, CEM]],
  ['the last', '@Kim @Kim ', 10, [ADA, BEN]],
  ['a letter of the first', '@Ki @Kim @Kim ', 3, [BEN, CEM]],
  ['words before all of them', 'Hello, you three: @Kim @Kim @Kim ', 18, [ADA, BEN, CEM]],
  ['the same name is typed in front', '@Kim @Kim @Kim @Kim ', 5, [ADA, BEN, CEM]],
  ['a comma instead of a blank', '@Kim, @Kim @Kim ', 5, [ADA, BEN, CEM]],
  ['the name goes on as another one', '@Kimberly @Kim @Kim ', 9, [BEN, CEM]],
  ['everything', '', 0, []],
])('%s', ([, text, cursor, named]) => {
  const typed = threeKims();
  typed.change(text, cursor);
  expect(namedIn(typed)).toEqual(named);
});

test('what was deleted comes back with its people, and what was typed again without', () => {
  const typed = threeKims();
  const { text, mentions } = typed;
  typed.change('', 0);
  expect(typed.mentionsOf(text)).toEqual(mentions);
  typed.change('Wait', 4);
  typed.change(`${text}\nWait`, 4);
  expect(namedIn(typed)).toEqual([ADA, BEN, CEM]);

  typed.change('', 0);
  for (let length = 1; length <= text.length; length++) typed.change(text.slice(0, length), length);
  expect(namedIn(typed)).toEqual([]);
  typed.change('', 0);
  expect(typed.mentionsOf(text)).toEqual([]);
});
