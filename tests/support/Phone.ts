import { bytesToHex } from '@noble/hashes/utils.js';
import type { Alongside, MlsEngine, ProcessAnswer } from '../../src/mls/MlsEngine.ts';
import { engineTables, initNostrMls } from '../../src/mls/worker/initNostrMls.ts';
import { Event } from '../../src/nostr/Event.ts';
import type { Signer } from '../../src/nostr/Signer.ts';
import { isUnreadable } from '../../src/nostr/Unreadable.ts';
import type { OpenDatabase } from '../../src/platform/OpenDatabase.ts';
import type { Write } from '../../src/platform/SqlStore.ts';
import { sqliteStore } from '../../src/platform/sqlite/sqliteStore.ts';
import { newSigner } from './newSigner.ts';

const TEN_YEARS = 10 * 365 * 86_400;
const RELAYS = ['wss://relay'];
const messages = {
  name: 'message',
  columns: { id: 'TEXT PRIMARY KEY', content: 'TEXT NOT NULL' },
};

export interface TestGroup {
  id: Uint8Array;
  nostrId: string;
}

/** Somebody with a group engine. Each step begins with what was saved, as after a restart. */
export class Phone {
  keyPackage = '';

  private constructor(
    readonly signer: Signer,
    readonly database: OpenDatabase,
  ) {}

  static async create(): Promise<Phone> {
    const signer = await newSigner();
    const store = await sqliteStore('');
    const tables = [...engineTables, messages];
    const phone = new Phone(signer, await store.open(signer.publicKey, 'a1'.repeat(32), tables));
    phone.keyPackage = await phone.createKeyPackage();
    return phone;
  }

  get publicKey(): string {
    return this.signer.publicKey;
  }

  engine(): Promise<MlsEngine> {
    return initNostrMls(this.database);
  }

  async createKeyPackage(secondsValid = TEN_YEARS): Promise<string> {
    const engine = await this.engine();
    const answer = await engine.createKeyPackageForEvent(this.publicKey, RELAYS, 'x', secondsValid);
    return answer.encoded_key_package;
  }

  /** All of them get in at once. */
  async createGroup(
    others: Phone[],
    admins: Phone[] = [],
    mustSign: Phone[] = [],
  ): Promise<TestGroup> {
    const answer = await (await this.engine()).createGroup(
      'trip',
      '',
      others.map((other) => other.keyPackage),
      keysOf(others),
      this.publicKey,
      keysOf([this, ...admins]),
      RELAYS,
      keysOf(mustSign),
    );
    const group = {
      id: Uint8Array.from(answer.mls_group_id.value.vec),
      nostrId: bytesToHex(Uint8Array.from(answer.nostr_group_data.nostr_group_id)),
    };
    await this.sendWelcomes(group, others);
    return group;
  }

  /** Gives the waiting welcomes to those of `others` who are invited. */
  async sendWelcomes(group: TestGroup, others: Phone[]): Promise<void> {
    const engine = await this.engine();
    const { welcomes } = await engine.getUnsent(group.id);
    for (const { member_pubkey, welcome_message } of welcomes) {
      const invited = others.find((other) => other.publicKey === member_pubkey);
      if (!invited) continue;
      await invited.join(this.welcomeEvent(welcome_message)).catch((error) => {
        if (!isUnreadable(error)) throw error; // refused for good
      });
      await engine.finishWelcome(group.id, member_pubkey);
    }
  }

  welcomeEvent(welcome: Uint8Array): Event {
    return Event.unsigned({ kind: 444, content: bytesToHex(welcome) }, this.publicKey);
  }

  async join(welcome: Event) {
    return (await this.engine()).joinGroupFromWelcome(welcome);
  }

  async say(group: TestGroup, content: string, author = this.signer): Promise<Event> {
    return this.sendInner(group, await Event.from({ kind: 9, content }, author));
  }

  async sendInner(group: TestGroup, inner: Event): Promise<Event> {
    return (await (await this.engine()).createMessageForGroup(group.id, inner)).event;
  }

  async receive(events: Event[], alongside?: Alongside<ProcessAnswer[]>): Promise<ProcessAnswer[]> {
    return (await this.engine()).processMessageForGroup(events, alongside);
  }

  /** The texts that came out. */
  async hear(...events: Event[]): Promise<string[]> {
    return textsOf(await this.receive(events));
  }

  async prepareAdd(group: TestGroup, ...added: Phone[]): Promise<Event> {
    const keyPackages = added.map((phone) => phone.keyPackage);
    await (await this.engine()).addMembers(group.id, keyPackages, keysOf(added));
    return this.waitingCommit(group);
  }

  async prepareRemove(group: TestGroup, ...removed: Phone[]): Promise<Event> {
    await (await this.engine()).removeMembers(group.id, keysOf(removed));
    return this.waitingCommit(group);
  }

  async prepareRename(group: TestGroup, name: string): Promise<Event> {
    await (await this.engine()).renameGroup(group.id, name);
    return this.waitingCommit(group);
  }

  /** After hearing that somebody leaves, though it may not be this phone's turn. The relay takes it at once. */
  async removeDeparted(group: TestGroup, departure: Event): Promise<Event> {
    await this.receive([departure]);
    await (await this.engine()).removeDeparted(group.id);
    return this.finishDue(group);
  }

  /** What this phone has to change without being asked. The relay takes it at once. */
  async finishDue(group: TestGroup): Promise<Event> {
    const event = await this.waitingCommit(group);
    await this.finish(group, event);
    return event;
  }

  private async waitingCommit(group: TestGroup): Promise<Event> {
    const commit = await this.dueCommit(group);
    if (!commit) throw new Error('There is no commit');
    return commit;
  }

  async leave(group: TestGroup): Promise<Event> {
    const engine = await this.engine();
    const { secret, serialized_leave } = await engine.leaveGroup(group.id);
    return (await engine.createCommitMessageForGroup(group.nostrId, secret, serialized_leave))
      .event;
  }

  async finish(group: TestGroup, event: Event, isAccepted = true): Promise<ProcessAnswer[]> {
    return (await this.engine()).finishCommit(group.id, event, isAccepted);
  }

  /** The relay takes it at once. */
  async add(group: TestGroup, ...added: Phone[]): Promise<Event> {
    const event = await this.prepareAdd(group, ...added);
    await this.finish(group, event);
    await this.sendWelcomes(group, added);
    return event;
  }

  async remove(group: TestGroup, ...removed: Phone[]): Promise<Event> {
    const event = await this.prepareRemove(group, ...removed);
    await this.finish(group, event);
    return event;
  }

  async rename(group: TestGroup, name: string): Promise<Event> {
    const event = await this.prepareRename(group, name);
    await this.finish(group, event);
    return event;
  }

  /** The commit that this phone has to send without being asked. */
  async dueCommit(group: TestGroup): Promise<Event | undefined> {
    return (await (await this.engine()).getUnsent(group.id)).commit;
  }

  async members(group: TestGroup): Promise<string[]> {
    return (await (await this.engine()).getMembers(group.id)).members.sort();
  }

  async nameOf(group: TestGroup): Promise<string> {
    return (await (await this.engine()).getGroup(group.id)).nostr_group_data.name;
  }

  /** Also when this phone has been removed from it. */
  async knows(group: TestGroup): Promise<boolean> {
    return this.members(group).then(
      () => true,
      () => false,
    );
  }

  /** As far as this phone knows. */
  async isIn(group: TestGroup): Promise<boolean> {
    const members = await this.members(group).catch((): string[] => []);
    return members.includes(this.publicKey);
  }

  save(answers: ProcessAnswer[]): Write[] {
    const rows = answers.flatMap(({ message }) => (message ? [[message.id, message.content]] : []));
    return [{ table: messages.name, sql: 'INSERT INTO message (id, content) VALUES (?, ?)', rows }];
  }
}

export function textsOf(answers: ProcessAnswer[]): string[] {
  return answers.flatMap(({ message }) => (message ? [message.content] : []));
}

export function keysOf(phones: Phone[]): string[] {
  return phones.map((phone) => phone.publicKey);
}
