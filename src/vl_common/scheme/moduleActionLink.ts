import { asObject } from '../../nostr/checked.ts';
import { isValidPubKey } from '../../nostr/isValidPubKey.ts';

const ACTION = 'varlo://moduleaction';
const MODULE = 'vl_chat';
const CONTACT_PAGE = 'contactUserInfoPage';

/** Returns the link for a card that shows a person: a tap on it opens their page. */
export function createModuleActionURI(pubkey: string): string {
  const params = encodeURI(JSON.stringify({ pubkey }));
  return `${ACTION}?${new URLSearchParams({ module: MODULE, action: CONTACT_PAGE, params })}`;
}

export function isModuleActionURI(text: string): boolean {
  return text.toLowerCase().startsWith(ACTION);
}

/** Returns whose page the link opens. Anybody can send such links, so all other actions are ignored. */
export function contactOfModuleAction(text: string): string | undefined {
  try {
    const query = new URLSearchParams(text.split('?')[1]);
    const { pubkey } = asObject(JSON.parse(decodeURI(query.get('params') ?? '')));
    const isContact = query.get('module') === MODULE && query.get('action') === CONTACT_PAGE;
    if (isContact && typeof pubkey === 'string' && isValidPubKey(pubkey)) return pubkey;
  } catch {
    // no parameters at all
  }
  console.warn('A link to an unknown action was left alone');
  return undefined;
}
