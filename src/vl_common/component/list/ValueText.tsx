import type { ValueNotifier } from '../../../platform/ValueNotifier.ts';
import { useNotifier } from '../../utils/useNotifier.ts';
import { KnText } from '../KnText.tsx';

/** Follows its notifier, so that the row around it need not be drawn again. */
export function ValueText({ value$ }: { value$: ValueNotifier<string | number> }) {
  return (
    <KnText.labelLarge maxLines={1} dir="auto">
      {useNotifier(value$)}
    </KnText.labelLarge>
  );
}
