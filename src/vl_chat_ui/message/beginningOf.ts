const MAX_LENGTH = 4000;
const MAX_LINES = 400;

/** As much of a text as its bubble has room for. */
export function beginningOf(text: string): string {
  const beginning = text.slice(0, MAX_LENGTH).split('\n', MAX_LINES).join('\n');
  const endsInsideEmoji = beginning.length < text.length && /[\ud800-\udbff]$/.test(beginning);
  return endsInsideEmoji ? beginning.slice(0, -1) : beginning;
}
