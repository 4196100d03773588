import { KnAlertAction } from '../vl_common/component/overlay/KnAlertAction.tsx';
import { KnAlertDialog } from '../vl_common/component/overlay/KnAlertDialog.tsx';
import { whenThereIsTime } from '../vl_common/utils/whenThereIsTime.ts';
import type { VLApp } from '../vl_common/VLApp.ts';
import { KeyAdvice } from '../vl_common/widgets/KeyAdvice.tsx';

const IS_KNOWN = 'safe_place_is_known';

/**
 * Tells people once how to keep their chats, if the browser deletes what was not opened for a week. To be called when
 * people look at the list of chats. Returns the function to call when they do something else.
 */
export function tellSafePlace({ client, localized, overlays }: VLApp): () => void {
  const { cache, host, hub } = client;
  const { safePlace } = host;
  if (!safePlace || cache.getForeverData(IS_KNOWN)) return () => {};
  return whenThereIsTime(() => {
    const hasChats = hub.sessions?.sessions.value?.length;
    if (hasChats && !overlays.isAnyOpen) tell().catch(console.error);
  });

  async function tell() {
    const { text } = localized;
    const way = text(safePlace === 'dock' ? 'vl_home.put_on_dock' : 'vl_home.put_on_home_screen');
    await KnAlertDialog.show(overlays, [KnAlertAction.ok], {
      title: text('vl_home.safe_place_title'),
      content: (
        <KeyAdvice
          withKey={text('vl_common.two_sentences', {
            first: way,
            second: text('vl_home.take_key_along'),
          })}
          withSigner={text('vl_common.two_sentences', {
            first: way,
            second: text('vl_home.use_signer_there'),
          })}
        />
      ),
      barrierDismissible: false,
    });
    await cache.saveForeverData(IS_KNOWN, true);
  }
}
