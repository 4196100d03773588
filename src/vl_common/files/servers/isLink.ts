/** Whether a server has answered with a link that others can open. */
export function isLink(value: unknown): value is string {
  return typeof value === 'string' && /^https?:\/\/./.test(value);
}
