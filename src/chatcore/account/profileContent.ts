import { asObject, parseJson } from '../../nostr/checked.ts';
import { textOf } from '../../nostr/codecs/reading.ts';
import { plainName } from '../common/plainName.ts';
import { shortEncodedPubkey, type UserDBISAR } from './UserDBISAR.ts';

export type Profile = Pick<
  UserDBISAR,
  'name' | 'about' | 'gender' | 'area' | 'picture' | 'banner' | 'dns' | 'lnurl'
>;

/** How profiles are written in events: in JSON. */
export const profileContent = {
  /** Returns nothing when this is no profile. */
  read(content: string, pubKey: string): (Profile & Pick<UserDBISAR, 'otherField'>) | undefined {
    const fields = fieldsOf(content);
    if (!fields) return undefined;
    const { name, display_name, username, lnurl, lud06, lud16, nip05, ...more } = fields;
    const { about, gender, area, picture, banner, ...other } = more;
    return {
      name: firstName(name, display_name, username) || shortEncodedPubkey(pubKey),
      about: firstText(about),
      gender: firstText(gender),
      area: firstText(area),
      picture: firstText(picture),
      banner: firstText(banner),
      dns: firstText(nip05),
      lnurl: firstText(lnurl === 'null' ? '' : lnurl, lud06, lud16),
      otherField: writeOther(other),
    };
  },

  write(user: UserDBISAR): string {
    const { name, about, gender, area, picture, banner, dns, lnurl, otherField } = user;
    const profile = { name, about, gender, area, picture, banner, nip05: dns, lud16: lnurl };
    return JSON.stringify({ ...profile, ...fieldsOf(otherField) });
  },
};

function fieldsOf(json: string): Record<string, unknown> | undefined {
  try {
    return asObject(parseJson(json));
  } catch {
    return undefined;
  }
}

/** Leaves out everything when a field nests so deeply that it can be read as JSON, but not written. */
function writeOther(fields: Record<string, unknown>): string {
  try {
    return JSON.stringify(fields);
  } catch {
    return '{}';
  }
}

function firstName(...values: unknown[]): string {
  return firstText(...values.map((value) => plainName(textOf(value) ?? '')));
}

function firstText(...values: unknown[]): string {
  return values.map(textOf).find(Boolean) ?? '';
}
