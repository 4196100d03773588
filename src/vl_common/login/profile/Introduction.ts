import type { Profile } from '../../../chatcore/account/profileContent.ts';
import { shortEncodedPubkey } from '../../../chatcore/account/UserDBISAR.ts';
import type { ChatCoreManager } from '../../../chatcore/ChatCoreManager.ts';
import { ConnectStatus } from '../../../chatcore/common/network/ConnectStatus.ts';
import { Turns } from '../../../chatcore/common/thread/Turns.ts';
import { currentUnixTimestampSeconds } from '../../../nostr/currentUnixTimestampSeconds.ts';
import type { CircleFiles } from '../../files/CircleFiles.ts';
import type { OwnProfile } from './OwnProfile.ts';

/**
 * Lets the people of a circle know who the user is. Where the user has said nothing yet, that is what they last said
 * elsewhere; and what they say here is kept for the next circle.
 */
export class Introduction {
  private readonly turns = new Turns();
  /** Of the profile that the relay has taken from here. It may keep none: it gets each of them once. */
  private acceptedTime = 0;
  /** Of the picture, once it has been uploaded. */
  private link = '';

  constructor(
    private readonly core: ChatCoreManager,
    private readonly files: CircleFiles,
    private readonly ownProfile: OwnProfile,
    private readonly newAvatar: (photo: Blob) => Promise<File>,
  ) {}

  /** Before the first relay is connected. */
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

  /** To the user alone, who may be known here by another one. */
  private async showLastName(): Promise<void> {
    const { account } = this.core;
    const { name } = await this.ownProfile.read(account.currentPubKey);
    if (name && !account.me.lastUpdatedTime) await account.syncMe({ name });
  }

  /** Fails when the relay does not tell what it knows. It is asked again with the next connection. */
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

  /** The name does not wait for it. */
  private async addPicture(picture: File): Promise<void> {
    const { account } = this.core;
    // Not once more for each connection that is lost before the relay has answered.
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

  /** Unless the user has said something newer elsewhere. */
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
