import { Nip1 } from '../../nostr/codecs/notes/Nip1.ts';
import { Nip18 } from '../../nostr/codecs/notes/Nip18.ts';
import { Nip25 } from '../../nostr/codecs/notes/Nip25.ts';
import type { Event } from '../../nostr/Event.ts';
import type { Messages } from '../chat/messages/Messages.ts';
import type { OpenCircle } from '../circle/OpenCircle.ts';
import type { Records } from '../common/database/Records.ts';
import { getPaymentRequestAmount } from './lightningInvoice.ts';
import {
  type NoteDBISAR,
  noteDBFromNote,
  noteDBFromReactions,
  noteDBFromReposts,
} from './NoteDBISAR.ts';
import {
  NotificationDBISAR,
  notificationDBFromNoteDB,
  notificationDBFromZapRecordsDB,
} from './NotificationDBISAR.ts';
import type { ZapReceipts } from './ZapReceipts.ts';

/** What people do with a note. */
type Action = 'reply' | 'repost' | 'quoteRepost' | 'reaction' | 'zap';

/** Notes, and what people do with them. */
export class Moment {
  constructor(
    private readonly circle: OpenCircle,
    private readonly messages: Messages,
    private readonly notes: Records<typeof NoteDBISAR.fields>,
    private readonly receipts: ZapReceipts,
  ) {}

  async handleNoteEvent(event: Event, isPrivate = false): Promise<void> {
    const note = { ...noteDBFromNote(Nip1.decodeNote(event)), private: isPrivate };
    const target = note.quoteRepostId || note.reply || note.root;
    if (await this.find(target, isPrivate))
      await this.count(target, note.quoteRepostId ? 'quoteRepost' : 'reply', event);
    await this.handleNewNotes(note);
  }

  async handleRepostsEvent(event: Event, isPrivate = false): Promise<void> {
    const repost = await Nip18.decodeReposts(event, this.circle.needs.nostr);
    if (repost.repostNote) await this.notes.add(noteDBFromNote(repost.repostNote));
    const note = { ...noteDBFromReposts(repost), private: isPrivate };
    if (await this.find(note.repostId, isPrivate)) await this.count(note.repostId, 'repost', event);
    await this.handleNewNotes(note);
  }

  /** Takes reactions to notes and messages. A private one waits for its message; one to nothing known is dropped. */
  async handleReactionEvent(event: Event, isPrivate = false): Promise<void> {
    const note = { ...noteDBFromReactions(Nip25.decode(event)), private: isPrivate };
    const message = await this.messages.loadMessageDBFromDB(note.reactedId);
    if (!message && (await this.find(note.reactedId, isPrivate))) {
      await this.count(note.reactedId, 'reaction', event);
      await this.handleNewNotes(note);
    } else if (message || isPrivate) {
      await this.messages.actions.handleReactionEvent(event, isPrivate);
    }
  }

  /** Takes receipts for notes, and for money that was paid for a message. */
  async handleZapRecordEvent(event: Event): Promise<void> {
    const zap = await this.receipts.read(event);
    if (!zap) return;
    const amount = getPaymentRequestAmount(zap.bolt11);
    if (await this.messages.actions.handleZapRecord(zap)) return;
    await this.count(zap.eventId, 'zap', { id: zap.bolt11, pubkey: zap.sender }, amount);
    this.notify(notificationDBFromZapRecordsDB(zap, event.id));
  }

  /** Asks relays for a note that is not stored. */
  async loadNoteWithNoteId(noteId: string): Promise<NoteDBISAR | undefined> {
    return (await this.notes.get(noteId)) ?? this.loadPublicNoteFromRelay(noteId);
  }

  /** Looks for private notes on this device only: no relay is to hear of them. */
  private find(noteId: string, isPrivate: boolean): Promise<NoteDBISAR | undefined> {
    return isPrivate ? this.notes.get(noteId) : this.loadNoteWithNoteId(noteId);
  }

  private async loadPublicNoteFromRelay(noteId: string): Promise<NoteDBISAR | undefined> {
    if (!noteId) return undefined;
    const { connect, eventCache } = this.circle;
    eventCache.seenEventIds.delete(noteId);
    const event = await new Promise<Event | undefined>((resolve) => {
      connect.addSubscription(
        [{ ids: [noteId] }],
        (found) => {
          if (found.id === noteId) resolve(found);
        },
        {
          eoseCallBack: (_result, _relay, unfinished) => {
            if (!unfinished.length) resolve(undefined);
          },
        },
      );
    });
    const note = event && (await this.noteFromEvent(event));
    if (note) await this.notes.add(note);
    return note;
  }

  private async noteFromEvent(event: Event): Promise<NoteDBISAR | undefined> {
    switch (event.kind) {
      case 1:
        return noteDBFromNote(Nip1.decodeNote(event));
      case 6:
        return noteDBFromReposts(await Nip18.decodeReposts(event, this.circle.needs.nostr));
      case 7:
        return noteDBFromReactions(Nip25.decode(event));
    }
    return undefined;
  }

  private async handleNewNotes(note: NoteDBISAR): Promise<void> {
    const isNew = await this.notes.add(note);
    if (isNew && note.pTags.includes(this.circle.signer.publicKey))
      this.notify(notificationDBFromNoteDB(note));
  }

  private notify(notification: NotificationDBISAR): void {
    this.circle.database.saveToDB(NotificationDBISAR, notification);
  }

  /** Counts each action once, by its id. */
  private async count(
    noteId: string,
    action: Action,
    { id, pubkey }: Pick<Event, 'id' | 'pubkey'>,
    amount = 0,
  ): Promise<void> {
    const isMine = pubkey === this.circle.signer.publicKey;
    await this.notes.change(noteId, (note) => {
      const ids = note[`${action}EventIds`];
      if (ids.includes(id)) return {};
      return {
        [`${action}EventIds`]: [...ids, id],
        [`${action}Count`]: note[`${action}Count`] + 1,
        [`${action}CountByMe`]: note[`${action}CountByMe`] + Number(isMine),
        zapAmount: note.zapAmount + amount,
        zapAmountByMe: note.zapAmountByMe + (isMine ? amount : 0),
      };
    });
  }
}
