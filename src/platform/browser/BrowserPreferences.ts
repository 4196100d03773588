import type { Preferences } from '../Preferences.ts';

export class BrowserPreferences implements Preferences {
  get(name: string): string | undefined {
    try {
      return localStorage.getItem(name) ?? undefined;
    } catch {
      return undefined; // some browsers are told to keep nothing, which the first page has to say
    }
  }

  async set(name: string, value: string): Promise<void> {
    localStorage.setItem(name, value);
  }

  async remove(name: string): Promise<void> {
    localStorage.removeItem(name);
  }
}
