import aegis from '../../assets/images/aegis.svg';
import empty from '../../assets/images/empty.svg';
import icon_chat_settings_left from '../../assets/images/icon_chat_settings_left.svg';
import icon_chat_settings_right from '../../assets/images/icon_chat_settings_right.svg';
import icon_group_default from '../../assets/images/icon_group_default.svg';
import icon_self_chat from '../../assets/images/icon_self_chat.svg';
import icon_user_default from '../../assets/images/icon_user_default.svg';
import nowser from '../../assets/images/nowser.svg';
import recorder_bg_color from '../../assets/images/recorder_bg_color.svg';
import recorder_btn_active from '../../assets/images/recorder_btn_active.svg';
import { firstDrawings } from './firstDrawings.ts';

/** Our own drawings, which bring their colours. */
export const drawings = {
  ...firstDrawings,
  aegis,
  empty,
  icon_chat_settings_left,
  icon_chat_settings_right,
  icon_group_default,
  icon_self_chat,
  icon_user_default,
  nowser,
  recorder_bg_color,
  recorder_btn_active,
};

export type DrawingName = keyof typeof drawings;
