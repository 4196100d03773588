import type { UserDBISAR } from '../../chatcore/account/UserDBISAR.ts';
import { type LocaleType, localeTags } from '../../vl_localizable/localeTags.ts';
import { getUserShowName } from '../utils/getUserShowName.ts';

export interface Section<Item> {
  /** The first one of a name, or "#". */
  readonly letter: string;
  readonly items: Item[];
}

/** The name by which people are sorted: the one they have chosen, with the user's own name for them. */
export function listedName(user: UserDBISAR): string {
  const [name, nickName] = [user.name.trim(), user.nickName.trim()];
  return name && nickName ? `${name}(${nickName})` : getUserShowName(user);
}

/** Sorts people under letters, as in a phone book of that language. Names that begin with no letter come last. */
export function userSections<Item>(
  items: readonly Item[],
  userOf: (item: Item) => UserDBISAR,
  locale: LocaleType,
): Section<Item>[] {
  const { compare } = new Intl.Collator(localeTags[locale]);
  const letterOf = lettersOf(locale);
  const named = items.map((item) => ({ item, name: listedName(userOf(item)) }));
  named.sort((a, b) => (locale === 'en' ? compareCodes : compare)(a.name, b.name));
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

/** Capitals first. */
function compareCodes(a: string, b: string): number {
  return a < b ? -1 : Number(a > b);
}

/** The letter under which a name is looked for. Ä is an A in German, and a letter of its own in Swedish. */
function lettersOf(locale: LocaleType): (name: string) => string {
  const { compare } = new Intl.Collator(localeTags[locale], { sensitivity: 'base' });
  return (name) => {
    const [first = ''] = name;
    if (!/\p{L}/u.test(first)) return '#';
    // The Japanese read the same characters in several other ways.
    if (/\p{Script=Han}/u.test(first)) return locale === 'ja' ? '#' : pinyinLetterOf(first);
    const [plain = ''] = first.normalize('NFD').toUpperCase();
    const consonant = koreanConsonants[plain.charCodeAt(0) - FIRST_CONSONANT];
    return consonant ?? (compare(plain, first) === 0 ? plain : first.toUpperCase());
  };
}

/** The consonants that begin a syllable, in the order of their codes. Double ones stand with the single ones. */
const koreanConsonants = 'ㄱㄱㄴㄷㄷㄹㅁㅂㅂㅅㅅㅇㅈㅈㅊㅋㅌㅍㅎ';
const FIRST_CONSONANT = 0x1100;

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
