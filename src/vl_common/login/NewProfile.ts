import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import type { Files } from '../../platform/Files.ts';
import type { AccountPathManager } from './account/AccountPathManager.ts';
import type { LoginManager } from './LoginManager.ts';

const NAME = 'name';

/** What people say about themselves before they are in a circle. It waits on this device for the first one they join. */
export class NewProfile {
  constructor(
    private readonly files: Files,
    private readonly paths: AccountPathManager,
    login: LoginManager,
    /** Gives the link under which others see it. */
    private readonly uploadPicture: (core: ChatCoreManager, picture: File) => Promise<string>,
  ) {
    login.addObserver({
      onCircleChange: () => {
        const { core } = login.state.value;
        core?.circle.work.start('Publishing the new profile', this.publish(core));
      },
    });
  }

  /** In place of what was kept before. */
  async keep(pubkey: string, profile: { name: string; avatar?: File }): Promise<void> {
    const { name, avatar } = profile;
    const folder = this.paths.getNewProfilePath(pubkey);
    await this.files.remove(folder);
    await this.files.write(`${folder}/${NAME}`, new Blob([name]));
    if (avatar) await this.files.write(`${folder}/${avatar.name}`, avatar);
  }

  /** What fails waits for the next stay in a circle. The picture comes second, so that the name never waits for it. */
  private async publish(core: ChatCoreManager): Promise<void> {
    const { account, circle } = core;
    const folder = this.paths.getNewProfilePath(account.currentPubKey);
    const { files } = await this.files.list(folder);
    if (!files.length) return;
    const name = files.includes(NAME) ? await this.readName(folder) : '';
    if (name) await account.syncMe({ name });
    if (!(await circle.connect.waitForRelayConnection({ relay: circle.relay }))) return;

    if (name && (await account.profile.updateProfile({ name }))) {
      await this.files.remove(`${folder}/${NAME}`);
    }
    const avatar = files.find((file) => file !== NAME);
    if (!avatar) return;
    const picture = await this.uploadPicture(core, await this.readAvatar(folder, avatar));
    if (await account.profile.updateProfile({ picture })) {
      await this.files.remove(`${folder}/${avatar}`);
    }
  }

  private async readName(folder: string): Promise<string> {
    return (await this.files.read(`${folder}/${NAME}`)).text();
  }

  private async readAvatar(folder: string, name: string): Promise<File> {
    const content = await this.files.read(`${folder}/${name}`);
    return new File([content], name, { type: `image/${name.split('.').at(-1)}` });
  }
}
