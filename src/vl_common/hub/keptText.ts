import type { Localized } from '../../vl_localizable/Localized.ts';

/**
 * How the app's own texts are stored in places that also hold people's texts, as in the list of chats. They are stored by
 * name, so that people read them in the language that they have chosen.
 */
export const keptText = {
  write(key: string, values: Record<string, string> = {}): string {
    return JSON.stringify({ text: key, values });
  },

  /** Returns what people have written as it is. */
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
