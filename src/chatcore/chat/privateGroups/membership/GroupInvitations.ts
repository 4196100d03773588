import { parseJson } from '../../../../nostr/checked.ts';
import { Nip104 } from '../../../../nostr/codecs/chats/Nip104.ts';
import { currentUnixTimestampSeconds } from '../../../../nostr/currentUnixTimestampSeconds.ts';
import { Event } from '../../../../nostr/Event.ts';
import type { OKEvent } from '../../../../nostr/OKEvent.ts';
import type { PrivateEvent } from '../../contacts/Contacts.ts';
import type { GroupInbox } from '../conversation/GroupInbox.ts';
import type { GroupJournal } from '../conversation/GroupJournal.ts';
import { namesOf } from '../conversation/notices.ts';
import { fromGroupAnswer, type GroupDBISAR, newGroup } from '../GroupDBISAR.ts';
import type { GroupParts } from '../GroupParts.ts';

/** By how much the clock of somebody who invites may differ. */
const ONE_HOUR = 3600;

/** Invitations into groups. Each waits until the user joins. */
export class GroupInvitations {
  constructor(
    private readonly parts: GroupParts,
    private readonly journal: GroupJournal,
    private readonly inbox: GroupInbox,
  ) {}

  /** Fails as `Unreadable` only when the invitation is certainly not for this device. */
  async handleWelcomeMessageEvent({ event, wrapId, relay }: PrivateEvent): Promise<void> {
    Nip104.decodeWelcomeEvent(event);
    const { account, circle, records } = this.parts;
    const preview = await circle.engine.previewGroupFromWelcome(event);
    const found = fromGroupAnswer(preview);
    const known = records.get(found.privateGroupId);
    const invitation = newGroup({
      mute: known?.mute ?? false,
      ...found,
      relay,
      updateTime: event.createdAt,
      isDirectMessage: found.members.length < 3,
      welcomeEventString: JSON.stringify(Event.toJson(event)),
      welcomeWrapperEventId: wrapId,
      welcomeTime: preview.started_at,
      isWelcomeSealed: event.isSealed ?? false,
    });
    // Somebody invites the user again, who may have lost the keys.
    if (records.checkInMyGroupList(found.privateGroupId)) return this.join(invitation, event);

    if (known && known.welcomeTime >= invitation.welcomeTime) return;
    records.syncGroupToDB(found.privateGroupId, invitation);
    const inviter = await namesOf([event.pubkey], account);
    const kind = invitation.isDirectMessage ? 'chat' : 'group';
    const text = `${inviter} invite you to join the private ${kind}`;
    this.journal.addNotice(found.privateGroupId, text);
  }

  async joinMLSGroup(group: GroupDBISAR): Promise<OKEvent> {
    const { privateGroupId: eventId } = group;
    const welcome = welcomeOf(group);
    if (!welcome) return { eventId, status: false, message: 'no welcome messages' };
    await this.join(group, welcome);
    return { eventId, status: true, message: '' };
  }

  /** Nothing changes when the group has gone on since the invitation. */
  private async join(invitation: GroupDBISAR, welcome: Event): Promise<void> {
    const { circle, records } = this.parts;
    const updateTime = currentUnixTimestampSeconds();
    const joined: GroupDBISAR[] = [];
    await circle.engine.joinGroupFromWelcome(welcome, invitation.isWelcomeSealed, (answer) => {
      const group = { ...invitation, ...fromGroupAnswer(answer), updateTime };
      joined.push(group);
      return circle.database.alongside(...records.writesForEntering(group));
    });
    for (const group of joined) {
      await records.enter(group);
      await this.inbox.enteredAgain(group, welcome.createdAt - ONE_HOUR);
    }
    // Another device of the user may have taken it off the list.
    if (!records.checkInMyGroupList(invitation.privateGroupId)) await records.enter(invitation);
    await this.parts.memberKeyPackages.trackKeyPackageUsageForWelcome(welcome);
  }
}

function welcomeOf({ welcomeEventString }: GroupDBISAR): Event | undefined {
  return welcomeEventString ? Event.fromJson(parseJson(welcomeEventString)) : undefined;
}
