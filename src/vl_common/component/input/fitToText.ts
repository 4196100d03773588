/** Makes a field as high as its text where the style sheet cannot: in Safari before version 26.2, and older Firefox. */
export function fitToText(field: HTMLTextAreaElement): void {
  if (CSS.supports('field-sizing', 'content')) return;
  field.style.height = '0'; // or it would never become smaller
  const borders = field.offsetHeight - field.clientHeight;
  field.style.height = `${field.scrollHeight + borders}px`;
}
