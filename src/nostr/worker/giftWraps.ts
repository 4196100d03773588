import { messageOf } from '../../platform/messageOf.ts';
import { GIFT_WRAP, Nip59 } from '../codecs/chats/Nip59.ts';
import { Event } from '../Event.ts';
import { generate64RandomHexChars } from '../Keychain.ts';
import type { Opened, Wrapping } from '../NostrTasks.ts';
import { isValid } from './isValid.ts';
import { Nip44 } from './Nip44.ts';
import { getPublicKey, sign } from './secp256k1.ts';

export function wrapEvent(
  event: Event,
  { receiver, createdAt, privateKey = generate64RandomHexChars() }: Wrapping,
): Event {
  const content = Nip44.encrypt(JSON.stringify(Event.toJson(event)), receiver, privateKey);
  const draft = { kind: GIFT_WRAP, tags: [['p', receiver]], content, createdAt };
  const wrap = Event.unsigned(draft, getPublicKey(privateKey));
  return { ...wrap, sig: sign(wrap.id, privateKey) };
}

export function openGiftWraps(wraps: Event[], privateKey: string): Promise<Opened[]> {
  const decryptNip44 = (payload: string, peer: string) => Nip44.decrypt(payload, peer, privateKey);
  const open = async (wrap: Event): Promise<Opened> => {
    try {
      return { event: await Nip59.decode(wrap, { decryptNip44, isValid }) };
    } catch (error) {
      return { unreadable: messageOf(error) };
    }
  };
  return Promise.all(wraps.map(open));
}
