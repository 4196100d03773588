import type { Localized } from '../../vl_localizable/Localized.ts';

/**
 * How the app's own words are stored where people's stand as well, as in the list of chats: by their name, so that they
 * are in the language of whoever reads them.
 */
export const keptText = {
  write(key: string, values: Record<string, string> = {}): string {
    return JSON.stringify({ text: key, values });
  },

  /** What people have written stays as it is. */
  read(content: string, text: Localized['text']): string {
    if (!content.startsWith('{"text":"vl_')) return content;
    try {
      const kept = JSON.parse(content);
      return text(kept.text, kept.values);
    } catch {
      return content;
    }
  },
};
