const MANAGEMENT_ANSWER = 20300;

/** Hosted circles answer requests with an event inside a notice. */
export function isManagementAnswer(notice: string): boolean {
  try {
    return JSON.parse(notice)?.kind === MANAGEMENT_ANSWER;
  } catch {
    return false;
  }
}
