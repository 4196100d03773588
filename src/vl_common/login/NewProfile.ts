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
  ) {
    login.addObserver({
      onCircleChange: () => {
        const { core } = login.state.value;
        core?.circle.work.start('Publishing the new profile', this.publish(core));
      },
    });
  }

  async keep(pubkey: string, { name }: { name: string }): Promise<void> {
    const folder = this.paths.getNewProfilePath(pubkey);
    await this.files.write(`${folder}/${NAME}`, new Blob([name]));
  }

  /** What the relay does not take waits for the next stay in a circle. */
  private async publish({ account, circle }: ChatCoreManager): Promise<void> {
    const folder = this.paths.getNewProfilePath(account.currentPubKey);
    const { files } = await this.files.list(folder);
    if (!files.includes(NAME)) return;
    const name = await (await this.files.read(`${folder}/${NAME}`)).text();
    await account.syncMe({ name });
    const isConnected = await circle.connect.waitForRelayConnection({ relay: circle.relay });
    if (!isConnected || !(await account.profile.updateProfile({ name }))) return;
    await this.files.remove(`${folder}/${NAME}`);
  }
}
