import { CircleApi, type RelayAddressInfo } from '../chatcore/circle/hosted/CircleApi.ts';
import { isSameRelay } from '../chatcore/circle/relayUrls.ts';
import { VLLoading } from '../vl_common/component/overlay/VLLoading.ts';
import type { VLApp } from '../vl_common/VLApp.ts';

/** Returns the account's hosted circles that are not on this device. Fails when their service doesn't answer. */
export function fetchCirclesToRestore({ client, overlays }: VLApp): Promise<RelayAddressInfo[]> {
  return VLLoading.during(overlays, async () => {
    const { account, signer } = client.login.state.value;
    if (!account || !signer || !client.needs.operator.circleApiBaseUrl) return [];
    const isKnown = ({ relayUrl }: RelayAddressInfo) =>
      account.circles.some((circle) => isSameRelay(circle.relayUrl, relayUrl));
    const hosted = await new CircleApi(signer, client.needs).getRelayAddresses();
    return hosted.filter((circle) => !isKnown(circle));
  });
}
