/** Others will open it. */
export function isLink(value: unknown): value is string {
  return typeof value === 'string' && /^https?:\/\/./.test(value);
}
