import type { Overlays } from '../vl_common/component/overlay/Overlays.ts';
import { NIP46StatusNotifier } from '../vl_common/login/NIP46StatusNotifier.ts';
import { tellCircleLoss } from '../vl_common/login/tellCircleLoss.ts';
import type { Localized } from '../vl_localizable/Localized.ts';
import type { Client } from './Client.ts';

/** What people hear of on whatever page they are. */
export function tellNews({ login }: Client, overlays: Overlays, localized: Localized): void {
  new NIP46StatusNotifier(login.state, overlays, localized);
  login.addObserver({
    onCircleLost: (circle, reason) => void tellCircleLoss(circle, reason, overlays, localized),
  });
}
