import type { WrittenProfile } from '../../../chatcore/account/profileContent.ts';
import { asInteger, asObject, asText, parseJson } from '../../../nostr/checked.ts';
import type { Files } from '../../../platform/Files.ts';
import type { AccountPathManager } from '../account/AccountPathManager.ts';

const WORDS = 'profile.json';

/** The last name and picture of the user, from any circle. */
interface Said {
  readonly name: string;
  readonly picture?: File | undefined;
  /** Where the picture comes from; empty when it has never been uploaded. */
  readonly link: string;
  /** In seconds, of the published profile; 0 before there is one. */
  readonly time: number;
  /** The whole profile, from a circle where anybody can read it. It has no picture if a later one is in no such circle. */
  readonly published?: WrittenProfile | undefined;
}

const NOTHING: Said = { name: '', link: '', time: 0 };

/** Keeps the user's profile on this device, for circles that do not have it yet. It is deleted at logout. */
export class OwnProfile {
  /** What was kept last. Without it, a new circle would show people without their name until the file is read. */
  private last: { pubkey: string; said: Said } | undefined;

  constructor(
    private readonly files: Files,
    private readonly paths: AccountPathManager,
  ) {}

  /** The name is empty when no profile was kept, or when its file is damaged. */
  async read(pubkey: string): Promise<Said> {
    if (this.last?.pubkey === pubkey) return this.last.said;
    const folder = this.paths.getProfilePath(pubkey);
    const { files } = await this.files.list(folder);
    if (!files.includes(WORDS)) return NOTHING;
    return this.readFrom(folder).catch((error) => {
      console.error('The profile that was kept cannot be read:', error);
      return NOTHING;
    });
  }

  /** Replaces what was kept before. The text is written last, so that the picture it names is always there. */
  async keep(pubkey: string, said: Said): Promise<void> {
    const { picture, ...words } = said;
    const folder = this.paths.getProfilePath(pubkey);
    const { files } = await this.files.list(folder);
    if (picture && !files.includes(picture.name))
      await this.files.write(`${folder}/${picture.name}`, picture);
    const content = JSON.stringify({ ...words, picture: picture?.name });
    await this.files.write(`${folder}/${WORDS}`, new Blob([content]));
    const old = files.filter((file) => file !== WORDS && file !== picture?.name);
    this.last = { pubkey, said };
    for (const file of old) await this.files.remove(`${folder}/${file}`);
  }

  /** To be called at logout, when the files are gone. */
  forget(): void {
    this.last = undefined;
  }

  private async readFrom(folder: string): Promise<Said> {
    const words = await this.files.read(`${folder}/${WORDS}`);
    const { name, link, time, picture, published } = asObject(parseJson(await words.text()));
    return {
      name: asText(name),
      link: asText(link),
      time: asInteger(time),
      published: published as WrittenProfile | undefined,
      picture: picture ? await this.readPicture(folder, asText(picture)) : undefined,
    };
  }

  private async readPicture(folder: string, name: string): Promise<File> {
    const content = await this.files.read(`${folder}/${name}`);
    return new File([content], name, { type: `image/${name.split('.').at(-1)}` });
  }
}
