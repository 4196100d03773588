import type { Localized } from '../../vl_localizable/Localized.ts';
import type { ChatSessionModelISAR } from './ChatSessionModelISAR.ts';

type Text = Localized['text'];
type RowText = Pick<ChatSessionModelISAR, 'content' | 'isWritten'>;

/**
 * How the list of chats stores what it shows: the app's own texts by name, so that people read them in the language that
 * they have chosen, and what people have written as it is. The row says which of the two it is: people can write anything.
 */
export const keptText = {
  /** `build` finds the words for a row, with the app's texts that it is handed. */
  write(build: (text: Text) => string): RowText {
    const own = new Set<string>();
    const content = build((key, values = {}) => {
      const kept = JSON.stringify({ text: key, values });
      own.add(kept);
      return kept;
    });
    return { content, isWritten: !own.has(content) };
  },

  read({ content = '', isWritten }: RowText, text: Text): string {
    if (isWritten || !content.startsWith('{"text":"vl_')) return content;
    try {
      const kept = JSON.parse(content);
      return text(kept.text, kept.values);
    } catch {
      return content;
    }
  },
};
