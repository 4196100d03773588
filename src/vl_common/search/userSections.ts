import type { UserDBISAR } from '../../chatcore/account/UserDBISAR.ts';
import { getUserShowName } from '../utils/getUserShowName.ts';

export interface Section<Item> {
  /** From "A" to "Z", or "#". */
  readonly letter: string;
  readonly items: Item[];
}

/** Where people are looked for: by the name they have chosen, with the user's own name for them. */
export function listedName(user: UserDBISAR): string {
  const [name, nickName] = [user.name.trim(), user.nickName.trim()];
  return name && nickName ? `${name}(${nickName})` : getUserShowName(user);
}

/** As in a phone book. What begins with no letter of the alphabet comes last. */
export function userSections<Item>(
  items: readonly Item[],
  userOf: (item: Item) => UserDBISAR,
): Section<Item>[] {
  const named = items.map((item) => ({ item, name: listedName(userOf(item)) }));
  named.sort((a, b) => compare(a.name, b.name));
  const sections = new Map<string, Item[]>();
  for (const { item, name } of named) {
    const letter = letterOf(name);
    const section = sections.get(letter);
    if (section) section.push(item);
    else sections.set(letter, [item]);
  }
  const letters = [...sections.keys()].sort(
    (a, b) => Number(a === '#') - Number(b === '#') || compare(a, b),
  );
  return letters.map((letter) => ({ letter, items: sections.get(letter) ?? [] }));
}

function compare(a: string, b: string): number {
  return a < b ? -1 : Number(a > b);
}

function letterOf(name: string): string {
  const [first = ''] = name;
  if (/[a-z]/i.test(first)) return first.toUpperCase();
  return /[\u4e00-\u9fa5]/.test(first) ? pinyinLetterOf(first) : '#';
}

/** The first character of each letter in a Chinese dictionary. */
const firstOfLetter = '阿八嚓哒妸发旮哈讥咔垃痳拏噢妑七呥扨它穵夕丫帀';
const pinyinLetters = 'ABCDEFGHJKLMNOPQRSTWXYZ';
const dictionary = new Intl.Collator('zh-Hans-u-co-pinyin');

function pinyinLetterOf(character: string): string {
  const index = [...firstOfLetter].findLastIndex(
    (first) => dictionary.compare(first, character) <= 0,
  );
  return pinyinLetters[index] ?? '#';
}
