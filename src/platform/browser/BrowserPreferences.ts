import type { Preferences } from '../Preferences.ts';

export class BrowserPreferences implements Preferences {
  get(name: string): string | undefined {
    return localStorage.getItem(name) ?? undefined;
  }

  async set(name: string, value: string): Promise<void> {
    localStorage.setItem(name, value);
  }

  async remove(name: string): Promise<void> {
    localStorage.removeItem(name);
  }
}
