import type { Operator } from '../../chatcore/common/config/Operator.ts';
import { TorNetworkHelper } from '../../vl_common/network/TorNetworkHelper.ts';

interface Surroundings extends Pick<Operator, 'unsupportedFileServers'> {
  /** Of the app's own address. A page that came over https reaches nothing else. */
  protocol: string;
  hasTor: boolean;
}

/** Names the sentence that says why no file server can be added at this address. */
export function addressFault(
  address: string,
  { protocol, hasTor, unsupportedFileServers = [] }: Surroundings,
): string | undefined {
  if (!address) return 'vl_common.required';
  const isOpenFine = protocol === 'http:' || (hasTor && TorNetworkHelper.isOnionUrl(address));
  const fine = isOpenFine ? ['https:', 'http:'] : ['https:'];
  if (!URL.canParse(address) || !fine.includes(new URL(address).protocol))
    return 'vl_common.invalid_url_format';
  return unsupportedFileServers.includes(address) ? 'vl_usercenter.unsupported_server' : undefined;
}
