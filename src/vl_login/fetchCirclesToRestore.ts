import { CircleApi, type RelayAddressInfo } from '../chatcore/circle/hosted/CircleApi.ts';
import { isSameRelay } from '../chatcore/circle/relayUrls.ts';
import { Failure } from '../platform/Failure.ts';
import { inTime } from '../platform/threads/inTime.ts';
import { VLLoading } from '../vl_common/component/overlay/VLLoading.ts';
import type { VLApp } from '../vl_common/VLApp.ts';

/**
 * Returns the account's hosted circles that are not on this device. Fails when their service doesn't answer, at the
 * latest after `patience` milliseconds.
 */
export function fetchCirclesToRestore(
  { client, overlays }: VLApp,
  patience = 30_000,
): Promise<RelayAddressInfo[]> {
  return VLLoading.during(overlays, async () => {
    const { account, signer } = client.login.state.value;
    if (!account || !signer || !client.needs.operator.circleApiBaseUrl) return [];
    const isKnown = ({ relayUrl }: RelayAddressInfo) =>
      account.circles.some((circle) => isSameRelay(circle.relayUrl, relayUrl));
    const asking = new CircleApi(signer, client.needs).getRelayAddresses();
    const hosted = await inTime(asking, patience);
    if (hosted) return hosted.filter((circle) => !isKnown(circle));
    throw new Failure('SilentServiceError', 'The circle service does not answer in time');
  });
}
