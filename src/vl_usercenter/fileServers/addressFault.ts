import type { Operator } from '../../chatcore/common/config/Operator.ts';
import { TorNetworkHelper } from '../../vl_common/network/TorNetworkHelper.ts';

interface Surroundings extends Pick<Operator, 'unsupportedFileServers'> {
  /** The protocol of the app's own address. A page that came over https can't reach http. */
  protocol: string;
  hasTor: boolean;
}

/** Returns the name of the text that says why no file server can be added at this address. */
export function addressFault(
  address: string,
  { protocol, hasTor, unsupportedFileServers = [] }: Surroundings,
): string | undefined {
  if (!address) return 'vl_common.required';
  const allowsHttp = protocol === 'http:' || (hasTor && TorNetworkHelper.isOnionUrl(address));
  const allowed = allowsHttp ? ['https:', 'http:'] : ['https:'];
  if (!URL.canParse(address) || !allowed.includes(new URL(address).protocol))
    return 'vl_common.invalid_url_format';
  return unsupportedFileServers.includes(address) ? 'vl_usercenter.unsupported_server' : undefined;
}
