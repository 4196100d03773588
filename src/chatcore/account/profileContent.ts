import { asObject, parseJson } from '../../nostr/checked.ts';
import { textOf } from '../../nostr/codecs/reading.ts';
import type { Event } from '../../nostr/Event.ts';
import { plainName } from '../common/plainName.ts';
import { shortEncodedPubkey, type UserDBISAR } from './UserDBISAR.ts';

export type Profile = Pick<
  UserDBISAR,
  'name' | 'about' | 'gender' | 'area' | 'picture' | 'banner' | 'dns' | 'lnurl'
>;

/** What the event of a profile says. */
export type WrittenProfile = Pick<Event, 'content' | 'tags'>;

/** Where apps look for the name that they show. Some take the first of these, others the last. */
const NAMES = ['name', 'display_name', 'displayName'];

/** In letters. Of somebody else's longer profile only the name is kept: all whom the user has ever met are in memory. */
const LONGEST_PROFILE = 16_000;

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

  /** Returns what is kept of somebody else, or nothing when this is no profile. */
  readOther(content: string, pubKey: string) {
    const profile = profileContent.read(content, pubKey);
    if (!profile || content.length <= LONGEST_PROFILE) return profile;
    return profileContent.read(JSON.stringify({ name: profile.name }), pubKey);
  },

  /** Changes only these fields. All others stay: other apps have some there that we don't know. */
  change(written: WrittenProfile, changes: Partial<Profile>, pubKey: string): WrittenProfile {
    const before: Partial<Profile> = profileContent.read(written.content, pubKey) ?? {};
    const shortKey = shortEncodedPubkey(pubKey); // stands where there is no name, and never becomes one
    const news = Object.entries(changes).filter(
      ([field, value]) => value !== before[field as keyof Profile] && value !== shortKey,
    );
    if (!news.length) return written;
    const fields = fieldsOf(written.content) ?? {};
    const changed = news.map(([field, value]) => writeField(field, value, fields));
    return { ...written, content: JSON.stringify(Object.assign(fields, ...changed)) };
  },

  /**
   * Returns what the signed-in user's profile changes in their record, or nothing when this is no profile. What they have
   * changed here and no relay has taken yet is newer, and stays.
   */
  readOwn(written: WrittenProfile, pubKey: string) {
    const profile = profileContent.read(written.content, pubKey);
    if (!profile) return undefined;
    const publishedProfile = profileContent.store(written);
    return (me: UserDBISAR): Partial<UserDBISAR> => {
      const unpublished = me.unpublishedFields.map((field) => [field, me[field as keyof Profile]]);
      return { ...profile, publishedProfile, ...Object.fromEntries(unpublished) };
    };
  },

  /** For `publishedProfile` in their record. */
  store({ content, tags }: WrittenProfile): string {
    return JSON.stringify({ content, tags });
  },

  /** Returns what the signed-in user has published, with all that they have changed since. */
  writeOwn(me: UserDBISAR): WrittenProfile {
    const { name, about, gender, area, picture, banner, dns, lnurl } = me;
    const profile = { name, about, gender, area, picture, banner, dns, lnurl };
    // Earlier versions have kept only what is in no other field.
    const published: WrittenProfile = me.publishedProfile
      ? JSON.parse(me.publishedProfile)
      : { content: me.otherField, tags: [] };
    return profileContent.change(published, profile, me.pubKey);
  },
};

/** Returns how one of our fields is written. What is `undefined` there is taken out of the profile. */
function writeField(
  field: string,
  value: string,
  fields: Record<string, unknown>,
): Record<string, string | undefined> {
  if (field === 'name') {
    const used = NAMES.filter((name) => name === 'name' || name in fields);
    return Object.fromEntries(used.map((name) => [name, value]));
  }
  if (field === 'dns') return { nip05: value };
  if (field !== 'lnurl') return { [field]: value };
  // An address like an e-mail's has a field of its own: apps can't pay people who have it in the other one.
  const [used, other] = value.includes('@') ? ['lud16', 'lud06'] : ['lud06', 'lud16'];
  return { lnurl: undefined, [other]: undefined, [used]: value };
}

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
