import { refusesDate } from '../../nostr/refusesDate.ts';
import type { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { Localized } from '../../vl_localizable/Localized.ts';
import { KnAlertAction } from '../component/overlay/KnAlertAction.tsx';
import { KnAlertDialog } from '../component/overlay/KnAlertDialog.tsx';
import type { Overlays } from '../component/overlay/Overlays.ts';
import type { LoginState } from '../login/LoginState.ts';

/**
 * Tells people once in each stay that the circle's relay keeps invitations from them, before they wait for one: of a
 * hosted circle only if their clock is wrong, since they hear in another way that it is no longer for them.
 */
export function tellRefusal(
  state: ValueNotifier<LoginState>,
  overlays: Overlays,
  { text }: Localized,
): void {
  let told: ValueNotifier<string> | undefined;
  let leave = () => {};
  state.subscribe(() => {
    leave();
    const { core } = state.value;
    leave = core ? follow(core.contacts.refusal, core.circle.isHosted) : () => {};
  });

  function follow(refusal: ValueNotifier<string>, isHosted: boolean): () => void {
    const tell = () => {
      const isClockWrong = refusesDate(refusal.value);
      if (!refusal.value || told === refusal || (isHosted && !isClockWrong)) return;
      told = refusal;
      const content = text(
        isClockWrong ? 'vl_common.check_date_and_time' : 'vl_common.relay_keeps_invitations',
      );
      const options = { title: text('vl_common.tips'), content };
      KnAlertDialog.show(overlays, [KnAlertAction.ok], options).catch(console.error);
    };
    tell();
    return refusal.subscribe(tell);
  }
}
