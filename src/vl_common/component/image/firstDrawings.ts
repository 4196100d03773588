import icon_login_amber from '../../assets/images/icon_login_amber.svg';
import onboarding_circle from '../../assets/images/onboarding-circle.svg?no-inline';
import onboarding_nostr from '../../assets/images/onboarding-nostr.svg?no-inline';
import onboarding_relays from '../../assets/images/onboarding-relays.svg?no-inline';
import onboarding_welcome from '../../assets/images/onboarding-welcome.svg';

/** What the first screen shows. Those that come up there later are files of their own, and all others come after it. */
export const firstDrawings = {
  icon_login_amber,
  'onboarding-circle': onboarding_circle,
  'onboarding-nostr': onboarding_nostr,
  'onboarding-relays': onboarding_relays,
  'onboarding-welcome': onboarding_welcome,
};
