import { KnBackButton } from './KnBackButton.tsx';
import { KnIconButton } from './KnIconButton.tsx';
import { FilledButton, OutlinedButton, TextButton, TonalButton } from './PushButton.tsx';

/** All buttons of the app. */
export const KnButton = {
  filled: FilledButton,
  tonal: TonalButton,
  outlined: OutlinedButton,
  text: TextButton,
  icon: KnIconButton,
  back: KnBackButton,
};
