/** `14:05`, and for another day `Jan 5, 14:05`. */
export function getVerboseDateTimeRepresentation(
  time: Date,
  languageTag: string,
  now = new Date(),
): string {
  const timeText = time.toLocaleTimeString(languageTag, {
    hour: '2-digit',
    minute: '2-digit',
    hourCycle: 'h23',
  });
  if (time.toDateString() === now.toDateString()) return timeText;
  const dayText = time.toLocaleDateString(languageTag, {
    month: 'short',
    day: 'numeric',
    calendar: 'gregory',
  });
  return `${dayText}, ${timeText}`;
}
