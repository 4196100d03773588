import icon_login_amber from '../../assets/images/icon_login_amber.svg';
import onboarding_circle from '../../assets/images/onboarding-circle.svg';
import onboarding_nostr from '../../assets/images/onboarding-nostr.svg';
import onboarding_relays from '../../assets/images/onboarding-relays.svg';
import onboarding_welcome from '../../assets/images/onboarding-welcome.svg';

/** What the first screen shows. All others come after it. */
export const firstDrawings = {
  icon_login_amber,
  'onboarding-circle': onboarding_circle,
  'onboarding-nostr': onboarding_nostr,
  'onboarding-relays': onboarding_relays,
  'onboarding-welcome': onboarding_welcome,
};
