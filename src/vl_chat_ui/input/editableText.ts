import { styledParts } from './styledParts.ts';

/** Returns the text without its last line end, which `draw` adds: the browser shows an empty last line only with it. */
export function textIn({ textContent }: HTMLElement): string {
  return textContent.replace(/\n$/, '');
}

export function draw(element: HTMLElement, text: string): void {
  const pieces = styledParts(text).map(({ text: piece, style }) => {
    if (!style) return piece;
    const span = document.createElement('span');
    span.dataset.style = style;
    span.textContent = piece;
    return span;
  });
  element.replaceChildren(...pieces, text.endsWith('\n') ? '\n' : '');
}

/** Returns the beginning and end of what people have selected. */
export function selectionIn(element: HTMLElement): [start: number, end: number] {
  const selection = getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined;
  const { length } = textIn(element);
  if (!range || !element.contains(range.startContainer)) return [length, length];
  const before = document.createRange();
  before.setStart(element, 0);
  before.setEnd(range.startContainer, range.startOffset);
  const start = before.toString().length;
  return [start, start + range.toString().length].map((place) => Math.min(place, length)) as [
    number,
    number,
  ];
}

export function select(element: HTMLElement, start: number, end: number): void {
  getSelection()?.setBaseAndExtent(...pointAt(element, start), ...pointAt(element, end));
}

function pointAt(element: HTMLElement, place: number): [Node, number] {
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  let left = place;
  while (texts.nextNode()) {
    const { textContent } = texts.currentNode;
    const length = textContent?.length ?? 0;
    if (left <= length) return [texts.currentNode, left];
    left -= length;
  }
  return [element, element.childNodes.length];
}
