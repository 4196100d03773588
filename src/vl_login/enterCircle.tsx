import type { VLPushPageType } from '../vl_common/navigator/VLNavigator.ts';
import type { VLApp } from '../vl_common/VLApp.ts';
import { CircleRestorePage } from './CircleRestorePage.tsx';
import { CircleSelectionPage } from './CircleSelectionPage.tsx';
import { fetchCirclesToRestore } from './fetchCirclesToRestore.ts';

/** In milliseconds. A service that takes longer can still be asked on the page that opens. */
const LONGEST_WAIT = 3000;

/** Offers the account's own circles if there are any to restore, or else the choice of a new one. */
export async function enterCircle(app: VLApp, type?: VLPushPageType): Promise<void> {
  const { navigator } = app;
  const isStillHere = navigator.markPlace();
  const circles = await fetchCirclesToRestore(app, LONGEST_WAIT).catch((error) => {
    console.error('The circles to restore are not known:', error);
    return [];
  });
  if (!isStillHere()) return;
  const choose = () => void navigator.pushPage(<CircleSelectionPage />);
  void navigator.pushPage(
    circles.length ? (
      <CircleRestorePage circles={circles} onSkip={choose} />
    ) : (
      <CircleSelectionPage />
    ),
    type,
  );
}
