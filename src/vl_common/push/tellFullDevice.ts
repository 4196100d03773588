import type { DBISAR } from '../../chatcore/common/database/DBISAR.ts';
import type { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { Localized } from '../../vl_localizable/Localized.ts';
import { KnAlertAction } from '../component/overlay/KnAlertAction.tsx';
import { KnAlertDialog } from '../component/overlay/KnAlertDialog.tsx';
import type { Overlays } from '../component/overlay/Overlays.ts';
import type { LoginState } from '../login/LoginState.ts';
import { explainFailure } from '../utils/explainFailure.ts';

/** Says once that the device is full. What comes from then on is only in memory, until there is space again. */
export function tellFullDevice(
  state: ValueNotifier<LoginState>,
  overlays: Overlays,
  localized: Localized,
): void {
  let followed: DBISAR | undefined;
  let leave = () => {};
  state.subscribe(() => {
    const database = state.value.core?.circle.database;
    if (database === followed) return;
    leave();
    followed = database;
    leave = database ? follow(database) : () => {};
  });

  function follow({ failure }: DBISAR): () => void {
    let isKnown = false;
    return failure.subscribe(() => {
      const { value } = failure;
      const isFull = value?.name === 'DiskFullError';
      if (isFull && !isKnown) {
        const { text } = localized;
        const options = { title: text('vl_common.tips'), content: explainFailure(value, text) };
        KnAlertDialog.show(overlays, [KnAlertAction.ok], options).catch(console.error);
      }
      isKnown = isFull;
    });
  }
}
