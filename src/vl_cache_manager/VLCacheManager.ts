import type { Preferences } from '../platform/Preferences.ts';

const LIFE = 70 * 24 * 60 * 60 * 1000;

/**
 * Small settings of this device, as JSON. Some stay forever, others for 70 days after the last time they were written.
 * What cannot be read counts as never written, so that the app always starts.
 */
export class VLCacheManager {
  /** What was written since the app started: it stays readable when the device refuses to keep it. */
  private readonly written = new Map<string, string>();

  constructor(private readonly preferences: Preferences) {}

  /** Returns whether the value will still be there when the app starts again. */
  saveForeverData(key: string, value: unknown): Promise<boolean> {
    return this.write(foreverName(key), value == null ? '' : JSON.stringify(value));
  }

  getForeverData(key: string, defaultValue: unknown = null): unknown {
    return parse(this.read(foreverName(key)), defaultValue);
  }

  saveData(key: string, value: unknown): Promise<boolean> {
    return this.write(lapsingName(key), `#${Date.now() + LIFE}#${JSON.stringify(value ?? null)}`);
  }

  getData(key: string, defaultValue: unknown): unknown {
    const name = lapsingName(key);
    const [, expiry, json] = /^#(\d+)#(.*)$/s.exec(this.read(name)) ?? [];
    if (Number(expiry) >= Date.now()) return parse(json, defaultValue);
    if (expiry) this.remove(name);
    return defaultValue;
  }

  private read(name: string): string {
    return this.written.get(name) ?? this.preferences.get(name) ?? '';
  }

  private async write(name: string, text: string): Promise<boolean> {
    this.written.set(name, text);
    try {
      await this.preferences.set(name, text);
      return true;
    } catch (error) {
      console.error('A setting could not be saved:', error);
      return false;
    }
  }

  private remove(name: string): void {
    this.written.delete(name);
    this.preferences.remove(name).catch(console.error);
  }
}

function foreverName(key: string): string {
  return `#forever#${key}`;
}

function lapsingName(key: string): string {
  return `vl_super_simplecache${key}`;
}

function parse(json = '', defaultValue: unknown): unknown {
  try {
    return json ? JSON.parse(json) : defaultValue;
  } catch {
    return defaultValue;
  }
}
