/**
 * The kinds of all events that the user's key signs. Take the numbers from here: signers outside of the app are asked
 * to allow these kinds once. For any other kind, people would have to confirm each event.
 */

export const PROFILE = 0;
/** A request over HTTP to the service that hosts circles. */
export const CIRCLE_REQUEST = 1;
export const DELETION = 5;
export const GROUP_MESSAGE = 9;
export const SEAL = 13;
export const PRIVATE_TEXT = 14;
export const PRIVATE_FILE = 15;
export const CHANNEL_METADATA = 41;
export const CHANNEL_MESSAGE = 42;
export const KEY_PACKAGE = 443;
export const GOODBYE = 1444;
export const CREATE_RELAY_GROUP = 9007;
export const MUTED_PEOPLE = 10000;
export const RELAY_GROUP_LIST = 10009;
export const SESSION_UPDATE = 10104;
export const REPLACEABLE_KEY_PACKAGE = 10443;
export const TENANT_INFORMATION = 20101;
export const UPDATE_TENANT = 20102;
export const DELETE_TENANT = 20103;
export const REMOVE_MEMBER = 20201;
export const LIST_MEMBERS = 20202;
export const GENERATE_INVITATION_CODE = 20210;
export const RESET_INVITATION_CODE = 20214;
export const RELAY_AUTHENTICATION = 22242;
export const BLOSSOM_AUTHORISATION = 24242;
export const CALL_SIGNAL = 25050;
export const HTTP_AUTHORISATION = 27235;
export const CATEGORIZED_PEOPLE = 30000;
export const CATEGORIZED_BOOKMARKS = 30003;
