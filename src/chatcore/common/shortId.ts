/** For what has no name: `1f6ded:9ca3e0`. */
export function shortId(id: string): string {
  return id.length < 12 ? id : `${id.slice(0, 6)}:${id.slice(-6)}`;
}
