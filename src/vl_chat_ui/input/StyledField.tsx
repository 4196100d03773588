import {
  type HTMLAttributes,
  type KeyboardEvent,
  type Ref,
  useEffect,
  useImperativeHandle,
  useRef,
} from 'react';
import { draw, select, selectionIn, textIn } from './editableText.ts';
import styles from './StyledField.module.css';
import type { TextField } from './TextField.ts';
import { TypedSteps } from './TypedSteps.ts';

interface StyledFieldProps extends HTMLAttributes<HTMLDivElement> {
  ref: Ref<TextField>;
  placeholder: string;
  onTyped: (text: string) => void;
}

/**
 * Shows *bold*, _italic_ and ~struck~ words and code while people type. The text keeps its marks.
 * For other modules: nobody here calls it yet.
 */
export function StyledField({ ref, placeholder, onTyped, onKeyDown, ...others }: StyledFieldProps) {
  const place = useRef<HTMLDivElement>(null);
  const steps = useRef(new TypedSteps());

  useImperativeHandle(ref, () => {
    const element = place.current as HTMLDivElement;
    return {
      get value() {
        return textIn(element);
      },
      set value(text) {
        steps.current.add({ text, cursor: text.length });
        show(element, text, text.length);
      },
      focus: () => element.focus(),
      blur: () => element.blur(),
      get selectionStart() {
        return selectionIn(element)[0];
      },
      get selectionEnd() {
        return selectionIn(element)[1];
      },
      setSelectionRange: (start, end) => select(element, start ?? 0, end ?? 0),
    };
  }, []);

  /** Undoes or redoes a step. The browser cannot do it, since the text is drawn again with each key. */
  function go(by: -1 | 1) {
    const step = steps.current.go(by);
    if (!step || !place.current) return;
    show(place.current, step.text, step.cursor);
    onTyped(step.text);
  }

  useEffect(() => {
    const element = place.current;
    if (!element) return;
    const follow = ({ inputType = '', data }: Partial<InputEvent>) => {
      const text = textIn(element);
      const [, cursor] = selectionIn(element);
      steps.current.add({ text, cursor }, inputType === 'insertText' ? (data ?? '') : '');
      show(element, text, cursor);
      onTyped(text);
    };
    const onInput = (event: Event) => {
      if (!(event instanceof InputEvent)) return;
      // While the keyboard still changes a word, its letters must not be drawn again.
      if (event.isComposing) onTyped(textIn(element));
      else follow(event);
    };
    const onCompositionEnd = () => follow({});
    const onBeforeInput = (event: InputEvent) => {
      const isUndo = event.inputType === 'historyUndo';
      if (!isUndo && event.inputType !== 'historyRedo') return;
      event.preventDefault();
      go(isUndo ? -1 : 1);
    };
    element.addEventListener('input', onInput);
    element.addEventListener('compositionend', onCompositionEnd);
    element.addEventListener('beforeinput', onBeforeInput);
    return () => {
      element.removeEventListener('input', onInput);
      element.removeEventListener('compositionend', onCompositionEnd);
      element.removeEventListener('beforeinput', onBeforeInput);
    };
  });

  function onKey(event: KeyboardEvent<HTMLDivElement>) {
    const key = event.ctrlKey || event.metaKey ? event.key.toLowerCase() : '';
    if (key === 'z' || key === 'y') {
      event.preventDefault();
      go(key === 'z' && !event.shiftKey ? -1 : 1);
    }
    onKeyDown?.(event);
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: no text area can draw its words in several styles
    <div
      {...others}
      ref={place}
      className={styles.field}
      contentEditable="plaintext-only"
      suppressContentEditableWarning
      role="textbox"
      tabIndex={0}
      aria-multiline
      data-placeholder={placeholder}
      onKeyDown={onKey}
    />
  );
}

function show(element: HTMLElement, text: string, cursor: number): void {
  draw(element, text);
  if (document.activeElement === element) select(element, cursor, cursor);
}
