import type { DBISAR } from '../../chatcore/common/database/DBISAR.ts';
import type { Files } from '../../platform/Files.ts';
import type { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { Localized } from '../../vl_localizable/Localized.ts';
import { KnAlertAction } from '../component/overlay/KnAlertAction.tsx';
import { KnAlertDialog } from '../component/overlay/KnAlertDialog.tsx';
import type { Overlays } from '../component/overlay/Overlays.ts';
import type { LoginState } from '../login/LoginState.ts';
import { explainFailure } from '../utils/explainFailure.ts';

/**
 * Says once that the device is full. What comes from then on is only in memory, until there is space again. Writing fails
 * in the same way when people have cleared the browser's data: then the app starts anew, as for somebody new.
 */
export function tellFullDevice(
  state: ValueNotifier<LoginState>,
  overlays: Overlays,
  localized: Localized,
  { files, startAnew }: { files: Pick<Files, 'list'>; startAnew: () => void },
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
      if (isFull && !isKnown) tell(value).catch(console.error);
      isKnown = isFull;
    });
  }

  async function tell(failure: Error): Promise<void> {
    const { folders } = await files.list('databases');
    if (!folders.length) return startAnew();
    const { text } = localized;
    const options = { title: text('vl_common.tips'), content: explainFailure(failure, text) };
    await KnAlertDialog.show(overlays, [KnAlertAction.ok], options);
  }
}
