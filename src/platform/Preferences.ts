/** Small settings of this device, readable by whoever holds it. */
export interface Preferences {
  /** Answers from memory, so that the first screen is drawn the way its user likes it. */
  get(name: string): string | undefined;
  set(name: string, value: string): Promise<void>;
  remove(name: string): Promise<void>;
}
