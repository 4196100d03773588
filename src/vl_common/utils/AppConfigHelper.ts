import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import type { VLCacheManager } from '../../vl_cache_manager/VLCacheManager.ts';

const SHOW_MESSAGE_INFO = 'app_config_show_message_info_option';
const USE_TOR_NETWORK = 'app_config_use_tor_network';

/** The advanced settings. They are the device's: logging out changes nothing. */
export class AppConfigHelper {
  readonly showMessageInfoOptionNotifier: ValueNotifier<boolean>;
  readonly useTorNetworkNotifier: ValueNotifier<boolean>;

  constructor(private readonly cache: VLCacheManager) {
    const isOn = (key: string) => cache.getForeverData(key) === true;
    this.showMessageInfoOptionNotifier = new ValueNotifier(isOn(SHOW_MESSAGE_INFO));
    this.useTorNetworkNotifier = new ValueNotifier(isOn(USE_TOR_NETWORK));
  }

  async updateShowMessageInfoOption(value: boolean): Promise<void> {
    await this.cache.saveForeverData(SHOW_MESSAGE_INFO, value);
    this.showMessageInfoOptionNotifier.value = value;
  }

  /** Counts once the device has kept it: otherwise the next start would take another way than people think. */
  async updateUseTorNetwork(value: boolean): Promise<void> {
    const isKept = await this.cache.saveForeverData(USE_TOR_NETWORK, value);
    if (!isKept) throw new Error('The device has not kept the choice.');
    this.useTorNetworkNotifier.value = value;
  }
}
