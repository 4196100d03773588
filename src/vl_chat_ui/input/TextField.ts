/** What a text area and `StyledField` have in common. */
export type TextField = Pick<
  HTMLTextAreaElement,
  'value' | 'focus' | 'blur' | 'selectionStart' | 'selectionEnd' | 'setSelectionRange'
>;
