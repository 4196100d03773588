const MAX_LENGTH = 4000;
/** As high as that many characters. */
const MAX_LINES = 100;

/** As much of a text as its bubble has room for. Empty lines take room, too. */
export function beginningOf(text: string): string {
  const beginning = text.slice(0, MAX_LENGTH).split('\n', MAX_LINES).join('\n');
  if (beginning.length === text.length) return text;
  const endsInsideEmoji = /[\ud800-\udbff]$/.test(beginning);
  return (endsInsideEmoji ? beginning.slice(0, -1) : beginning).trimEnd();
}
