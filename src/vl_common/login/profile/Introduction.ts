import type { Profile } from '../../../chatcore/account/profileContent.ts';
import { shortEncodedPubkey } from '../../../chatcore/account/UserDBISAR.ts';
import type { ChatCoreManager } from '../../../chatcore/ChatCoreManager.ts';
import { ConnectStatus } from '../../../chatcore/common/network/ConnectStatus.ts';
import { Turns } from '../../../chatcore/common/thread/Turns.ts';
import { currentUnixTimestampSeconds } from '../../../nostr/currentUnixTimestampSeconds.ts';
import type { CircleFiles } from '../../files/CircleFiles.ts';
import type { OwnProfile } from './OwnProfile.ts';

/**
 * Publishes the user's profile in a circle. If they have none there yet, it is the last one from another circle; and
 * changes here are kept for the next circle.
 */
export class Introduction {
  private readonly turns = new Turns();
  /** The time of the last profile that the relay has accepted. Relays that store none get each profile once. */
  private acceptedTime = 0;
  /** The link of the picture, once it has been uploaded. */
  private link = '';

  constructor(
    private readonly core: ChatCoreManager,
    private readonly files: CircleFiles,
    private readonly ownProfile: OwnProfile,
    private readonly newAvatar: (photo: Blob) => Promise<File>,
  ) {}

  /** Has to be called before the first relay is connected. */
  start(): void {
    const { account, circle, circleConfig } = this.core;
    const keep = () => this.inTurn('Keeping the profile', () => this.keep());
    keep();
    account.whenMineChanges(['lastUpdatedTime'], keep);
    account.whenMineChanges(['picture'], () => {
      circleConfig.saveConfig({ awaitsPicture: false });
      if (!account.me.picture)
        this.inTurn('Forgetting the picture', () => this.keep({ isPictureRemoved: true }));
    });
    this.inTurn('Showing the last name', () => this.showLastName());
    circle.connect.addConnectStatusListener((relay, status) => {
      if (relay === circle.relay && status === ConnectStatus.open)
        this.inTurn('Introducing the user', () => this.introduce());
    });
  }

  /** Shows the last name on this device only: in this circle the user may already have another one. */
  private async showLastName(): Promise<void> {
    const { account } = this.core;
    const { name } = await this.ownProfile.read(account.currentPubKey);
    if (name && !account.me.lastUpdatedTime) await account.syncMe({ name });
  }

  /** Publishes what the relay lacks of the profile. Fails when it does not answer; the next connection tries again. */
  private async introduce(): Promise<void> {
    const { account, circleConfig } = this.core;
    const { profile } = account;
    const { name, picture } = await this.ownProfile.read(account.currentPubKey);
    const publishedTime = Math.max(await profile.readPublishedTime(), this.acceptedTime);
    const { lastUpdatedTime } = account.me;
    if (!publishedTime && picture && !account.me.picture)
      circleConfig.saveConfig({ awaitsPicture: true });
    if (publishedTime < lastUpdatedTime) await this.publish({});
    else if (!publishedTime && name) await this.publish({ name });
    if (picture && circleConfig.current.value.awaitsPicture) await this.addPicture(picture);
  }

  /** Uploads and publishes the picture. The name was published before, so that it need not wait. */
  private async addPicture(picture: File): Promise<void> {
    const { account } = this.core;
    // The picture is uploaded once, also if the connection is lost before the relay has answered.
    this.link ||= await this.files.uploadPicture(picture);
    const { link } = this;
    // Another device may have been quicker.
    await account.profile.readPublishedTime();
    if (account.me.picture) return;
    const said = await this.ownProfile.read(account.currentPubKey);
    await this.ownProfile.keep(account.currentPubKey, { ...said, link });
    await this.publish({ picture: link });
  }

  private async publish(changes: Partial<Profile>): Promise<void> {
    const accepted = await this.core.account.profile.updateProfile(changes);
    if (accepted) this.acceptedTime = accepted.lastUpdatedTime;
  }

  /** Keeps this circle's profile for the next circle, unless a newer one is kept already. */
  private async keep({ isPictureRemoved = false } = {}): Promise<void> {
    const { pubKey, name, picture: link, lastUpdatedTime } = this.core.account.me;
    if (!lastUpdatedTime || name === shortEncodedPubkey(pubKey)) return;
    const said = await this.ownProfile.read(pubKey);
    // Profiles that follow one another quickly are dated ahead.
    const time = Math.min(lastUpdatedTime, currentUnixTimestampSeconds());
    if (time < said.time) return;
    const isSamePicture = link ? link === said.link : !isPictureRemoved;
    if (isSamePicture) {
      if (name !== said.name) await this.ownProfile.keep(pubKey, { ...said, name, time });
      return;
    }
    // The picture may take a while, or be gone.
    await this.ownProfile.keep(pubKey, { ...said, name });
    const picture = link
      ? await this.files.pictures.open({ url: link }, this.newAvatar)
      : undefined;
    await this.ownProfile.keep(pubKey, { name, picture, link, time });
  }

  private inTurn(name: string, step: () => Promise<void>): void {
    this.core.circle.work.start(name, this.turns.run('profile', step));
  }
}
