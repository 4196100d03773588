import aegis from '../../assets/images/aegis.svg';
import empty from '../../assets/images/empty.svg';
import icon_badge_default from '../../assets/images/icon_badge_default.svg';
import icon_chat_settings_left from '../../assets/images/icon_chat_settings_left.svg';
import icon_chat_settings_right from '../../assets/images/icon_chat_settings_right.svg';
import icon_group_default from '../../assets/images/icon_group_default.svg';
import icon_login_amber from '../../assets/images/icon_login_amber.svg';
import icon_self_chat from '../../assets/images/icon_self_chat.svg';
import icon_user_default from '../../assets/images/icon_user_default.svg';
import nowser from '../../assets/images/nowser.svg';
import onboarding_circle from '../../assets/images/onboarding-circle.svg';
import onboarding_nostr from '../../assets/images/onboarding-nostr.svg';
import onboarding_relays from '../../assets/images/onboarding-relays.svg';
import onboarding_welcome from '../../assets/images/onboarding-welcome.svg';
import recorder_bg_color from '../../assets/images/recorder_bg_color.svg';
import recorder_btn_active from '../../assets/images/recorder_btn_active.svg';

/** Our own drawings, which bring their colours. */
export const drawings = {
  aegis,
  empty,
  icon_badge_default,
  icon_chat_settings_left,
  icon_chat_settings_right,
  icon_group_default,
  icon_login_amber,
  icon_self_chat,
  icon_user_default,
  nowser,
  'onboarding-circle': onboarding_circle,
  'onboarding-nostr': onboarding_nostr,
  'onboarding-relays': onboarding_relays,
  'onboarding-welcome': onboarding_welcome,
  recorder_bg_color,
  recorder_btn_active,
};

export type DrawingName = keyof typeof drawings;
