import add from '@material-symbols/svg-400/rounded/add.svg?raw';
import arrow_back from '@material-symbols/svg-400/rounded/arrow_back.svg?raw';
import cancel from '@material-symbols/svg-400/rounded/cancel-fill.svg?raw';
import check from '@material-symbols/svg-400/rounded/check.svg?raw';
import chevron_forward from '@material-symbols/svg-400/rounded/chevron_forward.svg?raw';
import close from '@material-symbols/svg-400/rounded/close.svg?raw';
import error from '@material-symbols/svg-400/rounded/error.svg?raw';
import more_vert from '@material-symbols/svg-400/rounded/more_vert.svg?raw';
import search from '@material-symbols/svg-400/rounded/search.svg?raw';
import visibility from '@material-symbols/svg-400/rounded/visibility.svg?raw';
import visibility_off from '@material-symbols/svg-400/rounded/visibility_off.svg?raw';
import empty from '../../assets/images/empty.svg';
import icon_group_default from '../../assets/images/icon_group_default.svg';
import icon_user_default from '../../assets/images/icon_user_default.svg';

/** Material Symbols, which take the colour of what is around them. */
export const icons = {
  add,
  arrow_back,
  cancel,
  check,
  chevron_forward,
  close,
  error,
  more_vert,
  search,
  visibility,
  visibility_off,
};

/** Our own drawings, which bring their colours. */
export const drawings = {
  empty,
  icon_group_default,
  icon_user_default,
};

export type IconName = keyof typeof icons;
export type DrawingName = keyof typeof drawings;
