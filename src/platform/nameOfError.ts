/** Returns the name of an error. Those from workers are copies without a class: only their names tell them apart. */
export function nameOfError(error: unknown): string {
  return error instanceof Error ? error.name : '';
}
