import { type KeyboardEvent, type ReactNode, type RefObject, useRef } from 'react';
import type { ValueNotifier } from '../../../platform/ValueNotifier.ts';
import { ColorToken } from '../../../vl_theme/ColorToken.ts';
import { KnPlatformStyle } from '../../../vl_theme/KnPlatformStyle.ts';
import { Adapt } from '../../utils/Adapt.ts';
import { useNotifier } from '../../utils/useNotifier.ts';
import { useText } from '../../utils/useText.ts';
import { KnIcon } from '../KnIcon.tsx';
import { isComposing } from './isComposing.ts';
import styles from './KnSearch.module.css';

interface KnSearchProps {
  text$: ValueNotifier<string>;
  placeholder: string;
  onChanged?: (text: string) => void;
  onSubmitted?: (text: string) => void;
  padding?: string;
  prefixIcon?: ReactNode;
  ref?: RefObject<HTMLInputElement | null>;
}

export function KnSearch(props: KnSearchProps) {
  const { text$, placeholder, onChanged, onSubmitted, padding } = props;
  const { prefixIcon = <KnSearchIcon /> } = props;
  const text = useText();
  const query = useNotifier(text$);
  const ownField = useRef<HTMLInputElement>(null);
  const field = props.ref ?? ownField;

  function change(newQuery: string) {
    text$.value = newQuery;
    onChanged?.(newQuery);
  }

  function clear() {
    change('');
    field.current?.focus();
  }

  function onKeyDown(event: KeyboardEvent) {
    if (event.key === 'Enter' && !isComposing(event)) onSubmitted?.(query);
  }

  return (
    <div style={{ padding }}>
      <div className={styles.bar}>
        {prefixIcon}
        <input
          ref={field}
          type="search"
          className={styles.input}
          value={query}
          placeholder={placeholder}
          aria-label={placeholder}
          dir={query ? 'auto' : undefined}
          enterKeyHint="search"
          onChange={({ target }) => change(target.value)}
          onKeyDown={onKeyDown}
        />
        {query && (
          <button
            type="button"
            className={styles.clear}
            aria-label={text('vl_common.clear')}
            onClick={clear}
          >
            <KnIcon
              icon={KnPlatformStyle.isMaterial ? 'close' : 'cancel'}
              size={Adapt.px(20)}
              color="currentColor"
            />
          </button>
        )}
      </div>
    </div>
  );
}

export function KnSearchIcon() {
  return <KnIcon icon="search" color={ColorToken.onSurfaceVariant} />;
}
