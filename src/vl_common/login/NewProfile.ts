import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import type { Files } from '../../platform/Files.ts';
import type { AccountPathManager } from './AccountPathManager.ts';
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
    const avatar = files.find((file) => file !== NAME);
    const read = (file: string) => this.files.read(`${folder}/${file}`);
    const publish = async (file: string, changes: { name: string } | { picture: string }) => {
      const isPublished = await account.profile.updateProfile(changes);
      if (isPublished) await this.files.remove(`${folder}/${file}`);
    };

    const name = files.includes(NAME) && (await (await read(NAME)).text());
    if (name) await account.syncMe({ name });
    const isConnected = files.length
      ? await circle.connect.waitForRelayConnection({ relay: circle.relay })
      : false;
    if (!isConnected) return;
    if (name) await publish(NAME, { name });
    if (avatar) {
      const type = `image/${avatar.split('.').at(-1)}`;
      const picture = new File([await read(avatar)], avatar, { type });
      await publish(avatar, { picture: await this.uploadPicture(core, picture) });
    }
  }
}
