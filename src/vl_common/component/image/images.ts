import add from '@material-symbols/svg-400/rounded/add.svg?raw';
import add_circle from '@material-symbols/svg-400/rounded/add_circle.svg?raw';
import alternate_email from '@material-symbols/svg-400/rounded/alternate_email.svg?raw';
import archive from '@material-symbols/svg-400/rounded/archive.svg?raw';
import arrow_back from '@material-symbols/svg-400/rounded/arrow_back.svg?raw';
import arrow_back_ios from '@material-symbols/svg-400/rounded/arrow_back_ios_new.svg?raw';
import call from '@material-symbols/svg-400/rounded/call.svg?raw';
import call_end from '@material-symbols/svg-400/rounded/call_end-fill.svg?raw';
import call_filled from '@material-symbols/svg-400/rounded/call-fill.svg?raw';
import cameraswitch from '@material-symbols/svg-400/rounded/cameraswitch.svg?raw';
import cancel from '@material-symbols/svg-400/rounded/cancel-fill.svg?raw';
import chat_bubble from '@material-symbols/svg-400/rounded/chat_bubble.svg?raw';
import check from '@material-symbols/svg-400/rounded/check.svg?raw';
import check_circle from '@material-symbols/svg-400/rounded/check_circle-fill.svg?raw';
import chevron_forward from '@material-symbols/svg-400/rounded/chevron_forward.svg?raw';
import close from '@material-symbols/svg-400/rounded/close.svg?raw';
import cloud from '@material-symbols/svg-400/rounded/cloud.svg?raw';
import cloud_off from '@material-symbols/svg-400/rounded/cloud_off.svg?raw';
import code from '@material-symbols/svg-400/rounded/code.svg?raw';
import content_copy from '@material-symbols/svg-400/rounded/content_copy.svg?raw';
import delete_outline from '@material-symbols/svg-400/rounded/delete.svg?raw';
import description from '@material-symbols/svg-400/rounded/description.svg?raw';
import dns from '@material-symbols/svg-400/rounded/dns.svg?raw';
import do_not_disturb_on from '@material-symbols/svg-400/rounded/do_not_disturb_on-fill.svg?raw';
import download from '@material-symbols/svg-400/rounded/download.svg?raw';
import edit_note from '@material-symbols/svg-400/rounded/edit_note.svg?raw';
import error from '@material-symbols/svg-400/rounded/error.svg?raw';
import error_filled from '@material-symbols/svg-400/rounded/error-fill.svg?raw';
import favorite from '@material-symbols/svg-400/rounded/favorite.svg?raw';
import format_size from '@material-symbols/svg-400/rounded/format_size.svg?raw';
import fullscreen from '@material-symbols/svg-400/rounded/fullscreen.svg?raw';
import group_add from '@material-symbols/svg-400/rounded/group_add.svg?raw';
import hub from '@material-symbols/svg-400/rounded/hub.svg?raw';
import image from '@material-symbols/svg-400/rounded/image.svg?raw';
import indeterminate_check_box from '@material-symbols/svg-400/rounded/indeterminate_check_box.svg?raw';
import info from '@material-symbols/svg-400/rounded/info.svg?raw';
import ios_share from '@material-symbols/svg-400/rounded/ios_share.svg?raw';
import keep_off from '@material-symbols/svg-400/rounded/keep_off.svg?raw';
import keep from '@material-symbols/svg-400/rounded/keep-fill.svg?raw';
import key from '@material-symbols/svg-400/rounded/key.svg?raw';
import keyboard_arrow_down from '@material-symbols/svg-400/rounded/keyboard_arrow_down.svg?raw';
import language from '@material-symbols/svg-400/rounded/language.svg?raw';
import lightbulb from '@material-symbols/svg-400/rounded/lightbulb.svg?raw';
import link from '@material-symbols/svg-400/rounded/link.svg?raw';
import live_tv from '@material-symbols/svg-400/rounded/live_tv.svg?raw';
import lock from '@material-symbols/svg-400/rounded/lock.svg?raw';
import login from '@material-symbols/svg-400/rounded/login.svg?raw';
import mic_off from '@material-symbols/svg-400/rounded/mic_off-fill.svg?raw';
import mic from '@material-symbols/svg-400/rounded/mic-fill.svg?raw';
import more_horiz from '@material-symbols/svg-400/rounded/more_horiz.svg?raw';
import more_vert from '@material-symbols/svg-400/rounded/more_vert.svg?raw';
import notes from '@material-symbols/svg-400/rounded/notes.svg?raw';
import notifications from '@material-symbols/svg-400/rounded/notifications.svg?raw';
import palette from '@material-symbols/svg-400/rounded/palette.svg?raw';
import pause from '@material-symbols/svg-400/rounded/pause-fill.svg?raw';
import person from '@material-symbols/svg-400/rounded/person.svg?raw';
import person_add from '@material-symbols/svg-400/rounded/person_add.svg?raw';
import phone_callback from '@material-symbols/svg-400/rounded/phone_callback-fill.svg?raw';
import phone_forwarded from '@material-symbols/svg-400/rounded/phone_forwarded-fill.svg?raw';
import photo_camera from '@material-symbols/svg-400/rounded/photo_camera-fill.svg?raw';
import photo_library from '@material-symbols/svg-400/rounded/photo_library.svg?raw';
import play_arrow from '@material-symbols/svg-400/rounded/play_arrow-fill.svg?raw';
import play_circle from '@material-symbols/svg-400/rounded/play_circle-fill.svg?raw';
import globe from '@material-symbols/svg-400/rounded/public.svg?raw';
import qr_code from '@material-symbols/svg-400/rounded/qr_code.svg?raw';
import qr_code_scanner from '@material-symbols/svg-400/rounded/qr_code_scanner.svg?raw';
import radio_button_unchecked from '@material-symbols/svg-400/rounded/radio_button_unchecked.svg?raw';
import refresh from '@material-symbols/svg-400/rounded/refresh.svg?raw';
import reply from '@material-symbols/svg-400/rounded/reply.svg?raw';
import schedule from '@material-symbols/svg-400/rounded/schedule.svg?raw';
import search from '@material-symbols/svg-400/rounded/search.svg?raw';
import send from '@material-symbols/svg-400/rounded/send-fill.svg?raw';
import settings from '@material-symbols/svg-400/rounded/settings.svg?raw';
import share from '@material-symbols/svg-400/rounded/share.svg?raw';
import shield from '@material-symbols/svg-400/rounded/shield.svg?raw';
import storage from '@material-symbols/svg-400/rounded/storage.svg?raw';
import verified from '@material-symbols/svg-400/rounded/verified-fill.svg?raw';
import videocam from '@material-symbols/svg-400/rounded/videocam.svg?raw';
import videocam_off from '@material-symbols/svg-400/rounded/videocam_off-fill.svg?raw';
import videocam_filled from '@material-symbols/svg-400/rounded/videocam-fill.svg?raw';
import volume_off from '@material-symbols/svg-400/rounded/volume_off.svg?raw';
import volume_up from '@material-symbols/svg-400/rounded/volume_up.svg?raw';
import warning from '@material-symbols/svg-400/rounded/warning-fill.svg?raw';
import wifi_tethering from '@material-symbols/svg-400/rounded/wifi_tethering.svg?raw';

/** Material Symbols, which take the colour of what is around them. */
export const icons = {
  add,
  archive,
  arrow_back,
  call: call_filled,
  call_end,
  cameraswitch,
  cancel,
  chat_bubble,
  check,
  check_circle,
  chevron_forward,
  close,
  cloud,
  cloud_off,
  code,
  delete: delete_outline,
  description,
  dns,
  edit_note,
  error,
  image,
  globe,
  hub,
  indeterminate_check_box,
  info,
  key,
  lightbulb,
  link,
  live_tv,
  lock,
  login,
  mic,
  mic_off,
  more_vert,
  phone_callback,
  phone_forwarded,
  photo_camera,
  photo_library,
  play_circle,
  qr_code,
  qr_code_scanner,
  refresh,
  schedule,
  search,
  settings,
  share,
  shield,
  storage,
  verified,
  videocam: videocam_filled,
  videocam_off,
  wifi_tethering,
  keep,
  keep_off,
  person_add,
  radio_button_unchecked,
  volume_off,
  volume_up,

  chat_highlight_mention: alternate_email,
  chat_highlight_reaction: favorite,
  chat_more_icon: add_circle,
  chat_send: send,
  chat_voice_pause_icon: pause,
  chat_voice_play_icon: play_arrow,
  icon_arrow_down: keyboard_arrow_down,
  icon_common_add: add,
  icon_copy: content_copy,
  icon_download: download,
  icon_message_call: call,
  icon_message_camera: videocam,
  icon_message_swipe_quote: reply,
  icon_new_group: group_add,
  icon_selected: check,
  icon_setting_bio: notes,
  icon_setting_lang: language,
  icon_setting_nickname: person,
  icon_setting_notification: notifications,
  icon_setting_security: key,
  icon_setting_textsize: format_size,
  icon_setting_theme: palette,
  icon_setting_version: info,
  message_status_fail_icon: error_filled,
  message_status_warn_icon: warning,
  video_palyer_icon: play_arrow,
  video_screen_icon: fullscreen,
  video_stop_icon: pause,
};

/** Icons that look different on an iPhone. */
export const iosIcons: Partial<typeof icons> = {
  arrow_back: arrow_back_ios,
  indeterminate_check_box: do_not_disturb_on,
  more_vert: more_horiz,
  share: ios_share,
};

/** Icons that point in the reading direction: they are mirrored where people read from right to left. */
export const iconsAlongText = new Set([arrow_back, arrow_back_ios, chevron_forward, login, send]);

export type IconName = keyof typeof icons;
export type { DrawingName } from './drawings.ts';
