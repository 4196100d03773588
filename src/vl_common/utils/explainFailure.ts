import { plainName } from '../../chatcore/common/plainName.ts';
import type { Localized } from '../../vl_localizable/Localized.ts';
import { shorten } from './shorten.ts';

/** Texts for failures that people can do something about, by name. `words` in a text is the failure's message. */
const TEXTS: Record<string, string> = {
  // This device
  AlteredPicturesError: 'vl_chat.pictures_are_altered',
  BusyCallDevicesError: 'vl_chat.call_devices_are_busy',
  BusyCameraError: 'vl_common.camera_is_busy',
  CallDevicesRefusedError: 'vl_chat.str_permission_call_hint',
  CallIsOnError: 'vl_chat.wait_for_call',
  CameraRefusedError: 'vl_common.str_permission_camera_hint',
  DiskFullError: 'vl_common.device_is_full',
  ForeignKeyError: 'vl_common.key_is_wrong',
  InUseError: 'vl_common.open_in_other_tab',
  LostAccountError: 'vl_common.account_is_lost',
  LostFileError: 'vl_chat.photo_is_lost',
  LostKeyError: 'vl_common.key_is_lost',
  LostPartError: 'vl_common.page_waits_for_call',
  MicrophoneRefusedError: 'vl_chat.str_permission_audio_call_hint',
  NoCallDevicesError: 'vl_chat.call_devices_are_missing',
  NoCameraError: 'vl_common.camera_is_missing',
  NoMeshError: 'vl_common.mesh_is_missing',
  NoMicrophoneError: 'vl_chat.call_microphone_is_missing',
  NoTorError: 'vl_common.tor_is_missing',
  NoVoiceMicrophoneError: 'vl_chat_ui.microphone_is_missing',
  OldBrowserError: 'vl_common.browser_is_too_old',
  PrivateWindowError: 'vl_common.window_keeps_nothing',
  SilentMicrophoneError: 'vl_chat_ui.microphone_is_silent',
  TorStartError: 'vl_common.tor_has_not_started',
  UndeletedAccountError: 'vl_usercenter.delete_account_failed',
  VoiceRefusedError: 'vl_chat_ui.no_recording_permission',

  // Relays and servers
  FalseFileError: 'vl_common.file_is_false',
  GoneFileError: 'vl_common.file_is_gone',
  LateChangeError: 'vl_common.change_goes_later',
  NoBucketError: 'vl_usercenter.str_bucket__name_tips_text',
  NoNip96ServerError: 'vl_usercenter.str_nip96_tips_text',
  NoSoundThereError: 'vl_chat.call_has_no_sound_there',
  NoVideoThereError: 'vl_chat.call_has_no_video_there',
  NoWayError: 'vl_chat.call_finds_no_way',
  PrivateStorageError: 'vl_usercenter.storage_is_private',
  RefusedByFileServerError: 'vl_common.file_server_refuses',
  RefusedByRelayError: 'vl_common.relay_refuses',
  RefusedQuestionError: 'vl_common.relay_refuses',
  SilentFileServerError: 'vl_common.file_server_is_silent',
  SilentRelayError: 'vl_common.relay_is_silent',
  SilentServiceError: 'vl_common.service_is_silent',
  StorageKeysError: 'vl_usercenter.storage_keys_are_wrong',
  UnreachableFileServerError: 'vl_usercenter.server_is_unreachable',
  WrongClockError: 'vl_common.check_date_and_time',

  // Keys and signers
  DamagedWalletCodeError: 'vl_common.failed_to_process_nwc_scan',
  invalidKeyFormat: 'vl_login.private_key_regular_failed',
  NoSignerAppError: 'vl_login.no_signer_installed',
  OtherSignerAccountError: 'vl_common.signer_has_other_account',
  RefusedBySignerError: 'vl_common.signer_refuses',
  SignerLinkError: 'vl_common.signer_link_is_wrong',
  SilentSignerError: 'vl_common.signer_is_silent',

  // Circles, chats and groups
  BusyGroupError: 'vl_common.group_is_busy',
  CallWithTorError: 'vl_chat.call_not_with_tor',
  ChatInTheWayError: 'vl_common.chat_in_the_way',
  FullCircleError: 'vl_common.circle_is_full',
  GroupInTheWayError: 'vl_common.group_in_the_way',
  InviteSendFailureException: 'vl_chat.invite_send_fail',
  LargeGroupError: 'vl_common.group_is_too_large',
  LongMeshTextError: 'vl_chat.mesh_text_too_long',
  NewPhoneError: 'vl_chat.new_phone_must_answer',
  NewReaderError: 'vl_chat.new_reader',
  NotAdminError: 'vl_common.only_for_admins',
  NotInGroupError: 'vl_chat_ui.not_in_group',
  NoChannelError: 'vl_common.channel_not_found',
  NoGroupNameError: 'vl_chat.edit_group_name_not_empty_toast',
  NotJoinedError: 'vl_common.user_cancelled_network_issues',
  TakenNameError: 'vl_common.circle_name_is_taken',

  // What people type
  EmptyInputError: 'vl_common.input_cannot_be_empty',
  NoHostError: 'vl_common.invalid_relay_url_no_host',
  NoNameError: 'vl_usercenter.enter_username_tips',
  NoRelayAddressError: 'vl_common.invalid_url_format',
  SeveralRelaysError: 'vl_common.only_one_relay',
};

/** In characters: fits into a toast. */
const LONGEST_QUOTATION = 80;

/**
 * Returns the text that people read when something has failed. If they can do nothing about it, that is `otherwise`,
 * and the reason goes to the console.
 */
export function explainFailure(
  error: unknown,
  text: Localized['text'],
  otherwise = 'vl_common.something_failed',
): string {
  const known = findKnown(error);
  const key = known && TEXTS[known.name];
  if (key) return text(key, { words: quotable(known.message) });
  console.error(error);
  return text(otherwise);
}

/** Returns the innermost known error, which says most. */
function findKnown(error: unknown): Error | undefined {
  if (!(error instanceof Error)) return undefined;
  return findKnown(error.cause) ?? (Object.hasOwn(TEXTS, error.name) ? error : undefined);
}

/** Relays and servers can write anything, and millions of letters: nobody reads more than the beginning. */
function quotable(words: string): string {
  return shorten(plainName(words.slice(0, 10 * LONGEST_QUOTATION)), LONGEST_QUOTATION);
}
