import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { createApplicationMessage, createProposal, encodeMlsMessage, type Proposal } from 'ts-mls';
import { Nip104 } from '../../nostr/codecs/chats/Nip104.ts';
import { currentUnixTimestampSeconds } from '../../nostr/currentUnixTimestampSeconds.ts';
import { Event } from '../../nostr/Event.ts';
import type { OpenDatabase } from '../../platform/OpenDatabase.ts';
import type { Alongside, GroupAnswer, MlsEngine, ProcessAnswer, Unsent } from '../MlsEngine.ts';
import { createGroup } from './createGroup.ts';
import type { EngineParts } from './EngineParts.ts';
import { EngineTable } from './EngineTable.ts';
import type { Group } from './Group.ts';
import type { Change } from './GroupNotes.ts';
import { GroupReader } from './GroupReader.ts';
import { groupAnswer } from './groupAnswer.ts';
import { conversationKeyOf, exporterSecretOf, sealGroupEvent } from './groupEvent.ts';
import { joinGroup } from './joinGroup.ts';
import { KeyPackages } from './KeyPackages.ts';
import { membersOf, ownerOf } from './members.ts';
import { decodePrivateMessage, encodePrivateMessage } from './mlsMessages.ts';
import { OpenGroups } from './OpenGroups.ts';
import { findInvited, openWelcome } from './openWelcome.ts';
import { dueChange, prepareCommit, waitingCommit } from './ownCommits.ts';
import { StagedMessages } from './StagedMessages.ts';
import { CIPHERSUITE_NUMBER, EXTENSION_NAMES, loadSuite } from './suite.ts';
import { encodeWelcome, forOne } from './WelcomeMessage.ts';

export class GroupEngine implements MlsEngine {
  static readonly tables = [EngineTable.schema, StagedMessages.schema];

  /** The database has these `tables`. */
  static async initNostrMls(database: OpenDatabase): Promise<MlsEngine> {
    const suite = await loadSuite();
    const table = new EngineTable(database);
    return new GroupEngine({
      suite,
      table,
      keyPackages: new KeyPackages(table, suite),
      groups: new OpenGroups(table),
      staged: new StagedMessages(database),
    });
  }

  private constructor(private readonly parts: EngineParts) {}

  async createKeyPackageForEvent(
    publicKey: string,
    relays: string[],
    client: string,
    secondsValid: number,
  ) {
    const tags = [
      ['mls_protocol_version', '1.0'],
      ['mls_ciphersuite', CIPHERSUITE_NUMBER],
      ['mls_extensions', EXTENSION_NAMES],
      ['relays', ...relays],
      ['client', client],
    ];
    return {
      encoded_key_package: await this.parts.keyPackages.create(publicKey, secondsValid),
      tags,
    };
  }

  async getKeyPackageFromStorage(encodedKeyPackage: string) {
    const keyPackage = await this.parts.keyPackages.check(encodedKeyPackage);
    const own = await this.parts.keyPackages.find(
      await this.parts.keyPackages.reference(keyPackage),
    );
    return { found: own !== undefined };
  }

  async getKeyPackageOwner(encodedKeyPackage: string) {
    const { leafNode } = await this.parts.keyPackages.check(encodedKeyPackage);
    return { member_pubkey: ownerOf(leafNode) };
  }

  async getCiphersuite() {
    return { ciphersuite: CIPHERSUITE_NUMBER };
  }

  async getExtensions() {
    return { extensions: EXTENSION_NAMES };
  }

  async createGroup(
    name: string,
    description: string,
    encodedKeyPackages: string[],
    members: string[],
    creator: string,
    admins: string[],
    relays: string[],
    mustSign: string[] = [],
    alongside?: Alongside<GroupAnswer>,
  ): Promise<GroupAnswer> {
    if (!admins.includes(creator)) throw new Error('Who makes a group is one of its admins');
    const keyPackages = await this.parts.keyPackages.checkAll(encodedKeyPackages, members);
    const invited = keyPackages.filter(({ leafNode }) => ownerOf(leafNode) !== creator);
    const data = { name, description, admin_pubkeys: admins, relays };
    const group = await createGroup({ creator, data, invited, mustSign }, this.parts);
    const answer = await describe(group);
    await this.parts.groups.add(group, await alongside?.(answer));
    return answer;
  }

  async getGroup(groupId: Uint8Array) {
    return describe(await this.parts.groups.get(bytesToHex(groupId)));
  }

  async getMembers(groupId: Uint8Array) {
    return { members: await (await this.parts.groups.get(bytesToHex(groupId))).members() };
  }

  async deleteGroup(groupId: Uint8Array, alongside?: Alongside<void>): Promise<void> {
    const id = bytesToHex(groupId);
    return this.parts.groups.inTurn(id, async () => {
      const others = (await alongside?.()) ?? [];
      await this.parts.groups.remove(await this.parts.groups.get(id), [
        this.parts.staged.removeAll(id),
        ...others,
      ]);
    });
  }

  async addMembers(
    groupId: Uint8Array,
    encodedKeyPackages: string[],
    members: string[],
    mustSign: string[] = [],
  ) {
    const add = encodedKeyPackages.map((keyPackage, i) => ({
      keyPackage,
      member: members[i] ?? '',
    }));
    const commit_message = await this.makeCommit(groupId, { add, remove: [] }, mustSign);
    return { commit_message };
  }

  async removeMembers(groupId: Uint8Array, members: string[]) {
    return { serialized_commit: await this.makeCommit(groupId, { add: [], remove: members }) };
  }

  private makeCommit(
    groupId: Uint8Array,
    change: Change,
    mustSign: string[] = [],
  ): Promise<Uint8Array> {
    return this.parts.groups.change(bytesToHex(groupId), async (group) => {
      refuseOutsiders(group);
      if (waitingCommit(group)) {
        throw new Error(
          'The last change of this group is still on its way. Try again in a moment.',
        );
      }
      const commit = await prepareCommit(group, change, this.parts);
      const known = group.notes.mustSign;
      if (known !== 'everybody') {
        group.notes = { ...group.notes, mustSign: [...new Set([...known, ...mustSign])] };
      }
      return commit;
    });
  }

  async leaveGroup(groupId: Uint8Array) {
    return this.parts.groups.change(bytesToHex(groupId), async (group) => {
      refuseOutsiders(group);
      const state = await group.state();
      const removed = state.privatePath.leafIndex;
      const self: Proposal = { proposalType: 'remove', remove: { removed } };
      const { newState, message } = await createProposal(state, false, self, this.parts.suite);
      group.useKeys(group.epoch.id, { ...state, secretTree: newState.secretTree });
      return { serialized_leave: encodeMlsMessage(message) };
    });
  }

  async exportSecret(groupId: Uint8Array) {
    const group = await this.parts.groups.get(bytesToHex(groupId));
    return { secret: await exporterSecretOf(await group.state(), this.parts.suite) };
  }

  async createCommitMessageForGroup(
    nostrGroupId: string,
    secret: Uint8Array,
    serialized: Uint8Array,
  ) {
    const message = decodePrivateMessage(serialized);
    if (message.contentType !== 'commit') {
      const conversationKey = conversationKeyOf(secret);
      return { event: sealGroupEvent({ nostrGroupId, conversationKey }, serialized) };
    }
    const waiting = waitingCommit(await this.parts.groups.get(bytesToHex(message.groupId)));
    if (waiting?.event?.pubkey !== bytesToHex(message.authenticatedData)) {
      throw new Error('Somebody else has just changed the group');
    }
    return { event: waiting.event };
  }

  async finishCommit(
    groupId: Uint8Array,
    event: Event,
    isAccepted: boolean,
    alongside?: Alongside<ProcessAnswer[]>,
  ): Promise<ProcessAnswer[]> {
    const id = bytesToHex(groupId);
    if (isAccepted) return this.read(id, [event], alongside);
    return this.parts.groups.change(id, async (group) => {
      const ownCommits = group.notes.ownCommits.map((commit) =>
        commit.id === event.id ? { ...commit, event: undefined, isSettled: true } : commit,
      );
      group.notes = { ...group.notes, ownCommits };
      return [];
    });
  }

  async getUnsent(groupId: Uint8Array): Promise<Unsent> {
    let failure: unknown;
    const unsent = await this.parts.groups.change(bytesToHex(groupId), async (group) => {
      const due = await dueChange(group);
      try {
        if (due) await prepareCommit(group, due, this.parts);
      } catch (error) {
        failure = error; // told once, and not tried again
      }
      const commit = waitingCommit(group)?.event;
      return { ...(commit && { commit }), welcomes: await welcomesOf(group) };
    });
    if (failure) throw failure;
    return unsent;
  }

  async finishWelcome(groupId: Uint8Array, member: string): Promise<void> {
    return this.parts.groups.change(bytesToHex(groupId), async (group) => {
      const invitations = group.notes.invitations.filter((invited) => invited.member !== member);
      group.notes = { ...group.notes, invitations };
    });
  }

  async createMessageForGroup(
    groupId: Uint8Array,
    innerEvent: Event,
    expiration?: string,
    alongside?: Alongside<{ event: Event }>,
  ) {
    const text = utf8ToBytes(JSON.stringify(Event.toJson(innerEvent)));
    // Relays hand out messages by these dates: they have the order of those inside.
    const createdAt = Math.max(innerEvent.createdAt, currentUnixTimestampSeconds());
    const encrypt = async (group: Group) => {
      const { address } = group;
      const state = await group.state();
      const { newState, privateMessage } = await createApplicationMessage(
        state,
        text,
        this.parts.suite,
      );
      group.useKeys(group.epoch.id, newState);
      return {
        event: sealGroupEvent(address, encodePrivateMessage(privateMessage), {
          expiration,
          createdAt,
        }),
      };
    };
    return this.parts.groups.change(bytesToHex(groupId), encrypt, alongside);
  }

  async processMessageForGroup(
    events: Event[],
    alongside?: Alongside<ProcessAnswer[]>,
  ): Promise<ProcessAnswer[]> {
    const [nostrGroupId, ...others] = new Set(
      events.map((event) => Nip104.decodeGroupEvent(event).groupId),
    );
    if (!nostrGroupId) return [];
    if (others.length) throw new Error('These events are of several groups');
    const id = await this.parts.groups.idOf(nostrGroupId);
    if (!id) {
      return events.map((event) => ({
        event_id: event.id,
        created_at: event.createdAt,
        is_dropped: true,
      }));
    }
    return this.read(id, events, alongside);
  }

  processStagedMessages(
    groupId: Uint8Array,
    alongside?: Alongside<ProcessAnswer[]>,
  ): Promise<ProcessAnswer[]> {
    return this.read(bytesToHex(groupId), [], alongside);
  }

  private read(
    id: string,
    events: Event[],
    alongside?: Alongside<ProcessAnswer[]>,
  ): Promise<ProcessAnswer[]> {
    const read = (group: Group) =>
      new GroupReader(group, this.parts.staged, this.parts.suite).read(events);
    return this.parts.groups.change(id, read, alongside);
  }

  async previewGroupFromWelcome(welcomeEvent: Event): Promise<GroupAnswer> {
    const { state } = await openWelcome(welcomeEvent, this.parts);
    return groupAnswer(state, membersOf(state));
  }

  async joinGroupFromWelcome(
    welcomeEvent: Event,
    isSealed: boolean,
    alongside?: Alongside<GroupAnswer>,
  ): Promise<GroupAnswer> {
    return joinGroup(welcomeEvent, isSealed, this.parts, alongside);
  }

  async findEncodedKeypackageFromWelcomeEvent(encodedKeyPackages: string[], welcomeEvent: Event) {
    const index = await findInvited(welcomeEvent, encodedKeyPackages, this.parts.keyPackages);
    return index < 0 ? { found: false as const } : { found: true as const, matched_index: index };
  }
}

async function describe(group: Group): Promise<GroupAnswer> {
  return groupAnswer(await group.state(), await group.members());
}

function refuseOutsiders(group: Group): void {
  if (!group.isMember) throw new Error('You are no longer in this group');
}

/** One for each member, since many were invited together. */
async function welcomesOf(group: Group): Promise<Unsent['welcomes']> {
  const welcomes = group.notes.invitations.map(async ({ member, epoch, position }) => {
    const welcome = forOne(await group.welcome(epoch), position);
    return { member_pubkey: member, welcome_message: encodeWelcome(welcome) };
  });
  return Promise.all(welcomes);
}
