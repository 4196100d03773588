import type { SaidElsewhere } from '../../../chatcore/account/PublishedProfile.ts';
import { profileContent } from '../../../chatcore/account/profileContent.ts';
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
    account.whenMineChanges(['lastUpdatedTime', 'unpublishedFields'], keep);
    account.whenMineChanges(['picture'], () => {
      circleConfig.saveConfig({ awaitsPicture: false });
      if (!account.me.picture)
        this.inTurn('Forgetting the picture', () => this.keep({ isPictureRemoved: true }));
    });
    this.inTurn('Showing the last name', () => this.showLastName());
    const { published } = account.profile;
    published.saidElsewhere = () => this.recall();
    published.restPublished = () => this.inTurn('Adding the picture', () => this.addPicture());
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

  /** Returns the last profile, for a relay that has none. */
  private async recall(): Promise<SaidElsewhere | undefined> {
    const { account, circleConfig } = this.core;
    const said = await this.ownProfile.read(account.currentPubKey);
    const { name, picture, published } = said;
    if (!name) return undefined;
    const time = Math.min(said.time, currentUnixTimestampSeconds()); // relays refuse a date ahead
    const { pubKey } = account.me;
    const last = published ?? { content: '{}', tags: [] };
    const hasPicture = this.canAnybodyRead && profileContent.read(last.content, pubKey)?.picture;
    const changes = hasPicture ? { name } : { name, picture: '' };
    const profile = profileContent.change(last, changes, pubKey);
    if (hasPicture || !picture) return { ...profile, createdAt: time };
    circleConfig.saveConfig({ awaitsPicture: true });
    return { ...profile, createdAt: time && time - 1 }; // the picture follows a second later
  }

  /** In one turn, so that the next circle gets both at once. A busy relay gets the picture after the name. */
  private async introduce(): Promise<void> {
    await this.core.account.profile.published.publishRest();
    await this.addPicture();
  }

  /**
   * Uploads and publishes the picture, if the circle still lacks it. The name was published before, so that it need not
   * wait.
   */
  private async addPicture(): Promise<void> {
    const { account, circleConfig } = this.core;
    const { picture } = await this.ownProfile.read(account.currentPubKey);
    if (!picture || !circleConfig.current.value.awaitsPicture) return;
    // The picture is uploaded once, also if the connection is lost before the relay has answered.
    this.link ||= await this.files.uploadPicture(picture);
    const { link } = this;
    const said = await this.ownProfile.read(account.currentPubKey);
    if (!account.me.picture) await this.ownProfile.keep(account.currentPubKey, { ...said, link });
    await account.profile.published.addPicture(link);
  }

  /** Keeps this circle's profile for the next circle, unless a newer one is kept already. */
  private async keep({ isPictureRemoved = false } = {}): Promise<void> {
    const { me } = this.core.account;
    const { pubKey, name, picture: link, lastUpdatedTime, unpublishedFields } = me;
    if (!lastUpdatedTime || name === shortEncodedPubkey(pubKey)) return;
    const said = await this.ownProfile.read(pubKey);
    // Profiles that follow one another quickly are dated ahead.
    const now = currentUnixTimestampSeconds();
    const time = unpublishedFields.length ? now : Math.min(lastUpdatedTime, now);
    // What was kept while the clock was ahead counts as old: or else nothing would replace it before that day.
    if (said.time <= now && time < said.time) return;
    const isSamePicture = link ? link === said.link : !isPictureRemoved;
    if (isSamePicture && time === said.time && said.published) return;
    const last = this.canAnybodyRead ? profileContent.writeOwn(me) : said.published;
    // A new photo from a hosted circle takes the place of the one that everybody has seen.
    const isShown = this.canAnybodyRead || isSamePicture;
    const published = last && profileContent.change(last, isShown ? {} : { picture: '' }, pubKey);
    await this.ownProfile.keep(pubKey, { ...said, name, time, published });
    if (isSamePicture) return;
    // The picture may take a while, or be gone.
    const picture = link
      ? await this.files.pictures.open({ url: link }, this.newAvatar)
      : undefined;
    await this.ownProfile.keep(pubKey, { name, picture, link, time, published });
  }

  /** Whether the relay tells everybody. What people say about themselves in a hosted circle is for its members. */
  private get canAnybodyRead(): boolean {
    const { hasRelay, isHosted } = this.core.circle;
    return hasRelay && !isHosted;
  }

  private inTurn(name: string, step: () => Promise<void>): void {
    this.core.circle.work.start(name, this.turns.run('profile', step));
  }
}
