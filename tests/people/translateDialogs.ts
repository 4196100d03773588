interface Shown {
  /** As in the app. */
  localized: { text(key: string, values?: Record<string, string>): string };
}

/**
 * Runs in a page. Dialogs, menus and toasts keep the language in which they were opened, since nobody changes it above
 * them. For a picture, this replaces their marked English words. Returns the words before.
 */
export function translateDialogs(texts: readonly (readonly [string, string])[]): [Text, string][] {
  const { localized } = (globalThis as unknown as { app: Shown }).app;
  const before: [Text, string][] = [];
  const nodes = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  while (nodes.nextNode()) {
    const node = nodes.currentNode as Text;
    const translated = node.data.replace(/([\u200b\u00ad]{12})([^\u200b\u00ad]+)/g, translate);
    if (translated === node.data) continue;
    before.push([node, node.data]);
    node.data = translated;
  }
  return before;

  function translate(all: string, mark: string, words: string): string {
    const digits = [...mark].map((sign) => Number(sign === '\u00ad')).join('');
    const [key, english] = texts[Number.parseInt(digits, 2) / 2] ?? ['', ''];
    const names = [...english.matchAll(/\{(\w+)\}/g)].map(([, name = '']) => name);
    const pattern = english.replace(/[.?*+^$()[\]\\|]/g, '\\$&').replace(/(\\\$)?\{\w+\}/g, '(.*)');
    const match = new RegExp(`^${pattern}`, 's').exec(words);
    if (!match) return all;
    const values = names.map((name, i) => [name, match[i + 1] ?? ''] as const);
    return localized.text(key, Object.fromEntries(values)) + words.slice(match[0].length);
  }
}
