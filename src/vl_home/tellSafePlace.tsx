import { KnAlertAction } from '../vl_common/component/overlay/KnAlertAction.tsx';
import { KnAlertDialog } from '../vl_common/component/overlay/KnAlertDialog.tsx';
import { whenThereIsTime } from '../vl_common/utils/whenThereIsTime.ts';
import type { VLApp } from '../vl_common/VLApp.ts';
import { KeyAdvice } from '../vl_common/widgets/KeyAdvice.tsx';

const IS_KNOWN = 'safe_place_is_known';

/**
 * Where the browser deletes what nobody opens for a week, people who have a chat hear once how to prevent it. To be
 * called when they look at their chats, and do nothing else. Gives the function that says that they do.
 */
export function tellSafePlace({ client, localized, overlays }: VLApp): () => void {
  const { cache, host, hub } = client;
  const { safePlace } = host;
  if (!safePlace || cache.getForeverData(IS_KNOWN)) return () => {};
  return whenThereIsTime(() => {
    const hasChats = hub.sessions?.sessions.value?.length;
    if (hasChats && !overlays.shown.value.length) tell().catch(console.error);
  });

  async function tell() {
    const { text } = localized;
    const way = text(safePlace === 'dock' ? 'vl_home.put_on_dock' : 'vl_home.put_on_home_screen');
    await KnAlertDialog.showWithWidget(
      overlays,
      <KeyAdvice
        withKey={text('vl_common.two_sentences', {
          first: way,
          second: text('vl_home.take_key_along'),
        })}
        withSigner={text('vl_common.two_sentences', {
          first: way,
          second: text('vl_home.use_signer_there'),
        })}
      />,
      [KnAlertAction.ok],
      { title: text('vl_home.safe_place_title'), barrierDismissible: false },
    );
    await cache.saveForeverData(IS_KNOWN, true);
  }
}
