const LONGEST = 4000;
/** So many lines are about as high as a text of `LONGEST` characters. */
const MOST_LINES = 100;

/** Returns as much of a text as its bubble shows. Empty lines count, too. */
export function beginningOf(text: string): string {
  const beginning = text.slice(0, LONGEST).split('\n', MOST_LINES).join('\n');
  if (beginning.length === text.length) return text;
  const endsInsideEmoji = /[\ud800-\udbff]$/.test(beginning);
  return (endsInsideEmoji ? beginning.slice(0, -1) : beginning).trimEnd();
}
