/** Small settings of this device. Anybody who holds the device can read them. */
export interface Preferences {
  /** Returns at once, so that the first screen is drawn the way its user likes it. */
  get(name: string): string | undefined;
  set(name: string, value: string): Promise<void>;
  remove(name: string): Promise<void>;
}
