import type { SafePlace } from '../platform/SafePlace.ts';
import { KnAlertAction } from '../vl_common/component/overlay/KnAlertAction.tsx';
import { KnAlertDialog } from '../vl_common/component/overlay/KnAlertDialog.tsx';
import { useText } from '../vl_common/utils/useText.ts';
import { whenThereIsTime } from '../vl_common/utils/whenThereIsTime.ts';
import type { VLApp } from '../vl_common/VLApp.ts';
import { KeyAdvice } from '../vl_common/widgets/KeyAdvice.tsx';

const A_DAY = 86_400_000;

/**
 * Tells people once how to keep their account: with their first chat if the browser deletes what was not opened for a week,
 * and elsewhere after a day, since the key is only on a device that can be lost. To be called when people come back to the
 * list of chats. Returns the function to call when they do something else.
 */
export function tellHowToKeepAccount({ client, localized, overlays }: VLApp): () => void {
  const { cache, host, hub, login } = client;
  const { safePlace } = host;
  return whenThereIsTime(() => {
    const { account } = login.state.value;
    const hasChats = hub.sessions?.sessions.value?.length;
    if (!account || !hasChats || overlays.isAnyOpen) return;
    const isTold = `${account.pubkey}.isToldHowToKeepAccount`;
    if (cache.getForeverData(isTold)) return;
    const couldLoseKey = account.privateKey && account.createdAt < Date.now() - A_DAY;
    if (safePlace || couldLoseKey) tell(isTold).catch(console.error);
  });

  async function tell(isTold: string) {
    const { text } = localized;
    await KnAlertDialog.show(overlays, [KnAlertAction.ok], {
      title: text('vl_home.safe_place_title'),
      content: safePlace ? (
        <SafePlaceAdvice safePlace={safePlace} />
      ) : (
        <KeyAdvice withKey={text('vl_home.keep_key')} withSigner="" />
      ),
      barrierDismissible: false,
    });
    await cache.saveForeverData(isTold, true);
  }
}

function SafePlaceAdvice({ safePlace }: { safePlace: SafePlace }) {
  const text = useText();
  const first = text(safePlace === 'dock' ? 'vl_home.put_on_dock' : 'vl_home.put_on_home_screen');
  const withNext = (name: string) => text('vl_common.two_sentences', { first, second: text(name) });
  return (
    <KeyAdvice
      withKey={withNext('vl_home.take_key_along')}
      withSigner={withNext('vl_home.use_signer_there')}
    />
  );
}
