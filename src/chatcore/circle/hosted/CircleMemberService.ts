import { asList, asObject, asText, parseJson } from '../../../nostr/checked.ts';
import { Nip19 } from '../../../nostr/codecs/identifiers/Nip19.ts';
import { Event, type EventDraft } from '../../../nostr/Event.ts';
import { expectSuccess } from '../../../nostr/expectSuccess.ts';
import { isValidPubKey } from '../../../nostr/isValidPubKey.ts';
import {
  DELETE_TENANT,
  GENERATE_INVITATION_CODE,
  LIST_MEMBERS,
  REMOVE_MEMBER,
  RESET_INVITATION_CODE,
  UPDATE_TENANT,
} from '../../../nostr/signedKinds.ts';
import { Failure } from '../../../platform/Failure.ts';
import { inTime } from '../../../platform/threads/inTime.ts';
import type { AccountCircle } from '../AccountCircle.ts';
import type { OpenCircle } from '../OpenCircle.ts';
import { extractTenantIdFromRelay } from '../relayUrls.ts';
import { CircleApi } from './CircleApi.ts';
import type { TenantInfo } from './TenantInfo.ts';

/** In milliseconds. */
const PATIENCE = 30_000;

/** A question to the service that waits for its reply. Both are in JSON. */
interface Request {
  readonly reply: Promise<string>;
  answer(reply: string): void;
}

/**
 * What the administrator of a hosted circle does with it, and who is in it. The requests go to the circle's relay, which
 * answers in a notice.
 */
export class CircleMemberService {
  /** By the id of the event that asks. */
  private readonly pendingRequests = new Map<string, Request>();
  private readonly api: CircleApi;

  constructor(
    private readonly circle: OpenCircle,
    private readonly record: AccountCircle,
  ) {
    this.api = new CircleApi(circle.signer, { ...circle.needs, signal: circle.work.signal });
  }

  /** Asks the service itself: about this circle, unless another one's relay is named. */
  async getTenantInfoForRelay(relayUrl = this.circle.relay): Promise<TenantInfo> {
    const isHere = relayUrl === this.circle.relay;
    const known = isHere ? (await this.record.getCircle())?.tenantId : undefined;
    const tenantId = known || extractTenantIdFromRelay(relayUrl);
    if (!tenantId) throw new Error(`Cannot determine tenantId from relay URL: ${relayUrl}`);
    return this.api.getTenantInfo(relayUrl, tenantId);
  }

  /** Returns their public keys. */
  async listMembers(): Promise<string[]> {
    const { members } = await this.request({ kind: LIST_MEMBERS }, 'Failed to list members');
    return asList(members ?? []).map((member) => asText(asObject(member).pubkey));
  }

  async updateTenant(name: string): Promise<void> {
    const draft = { kind: UPDATE_TENANT, content: JSON.stringify({ name }) };
    await this.request(draft, 'Failed to update tenant');
  }

  /** Takes the public key in hexadecimal or as an npub. */
  async removeMember(pubkey: string): Promise<void> {
    const key = normalizePubkey(pubkey);
    if (!key) throw new Error('Invalid pubkey format');
    const draft = { kind: REMOVE_MEMBER, tags: [['member_pubkey', key]] };
    await this.request(draft, 'Failed to remove member');
  }

  /** Returns the circle's code, and makes one when there is none. */
  generateInvitationCode(): Promise<string> {
    return this.requestCode(GENERATE_INVITATION_CODE, 'Failed to generate invitation code');
  }

  /** Makes a new code. The last one lets nobody in any more. */
  resetInvitationCode(): Promise<string> {
    return this.requestCode(RESET_INVITATION_CODE, 'Failed to reset invitation code');
  }

  /** Ends the circle for all members. */
  async deleteTenant(): Promise<void> {
    await this.request({ kind: DELETE_TENANT }, 'Failed to delete tenant');
  }

  private async requestCode(kind: number, complaint: string): Promise<string> {
    const { code } = await this.request({ kind }, complaint);
    if (typeof code !== 'string' || !code) throw new Error(complaint);
    return code;
  }

  private async request(draft: EventDraft, complaint: string): Promise<Record<string, unknown>> {
    const event = await Event.from(draft, this.circle.signer);
    // The same request in the same second is the same event.
    const { reply } = this.pendingRequests.get(event.id) ?? this.send(event);
    return dataOf(await reply, complaint);
  }

  private send(event: Event): Request {
    let answer: Request['answer'] = () => {};
    const answered = new Promise<string>((resolve) => {
      answer = resolve;
    });
    const forget = () => this.pendingRequests.delete(event.id);
    const request = { answer, reply: this.replyTo(event, answered).finally(forget) };
    this.pendingRequests.set(event.id, request);
    return request;
  }

  private async replyTo(event: Event, answered: Promise<string>): Promise<string> {
    const { connect, relay } = this.circle;
    const sent = connect.sendEvent(event, { toRelays: [relay] }).then((result) => {
      expectSuccess(result);
      return answered;
    });
    const reply = await inTime(Promise.race([answered, sent]), PATIENCE);
    if (reply === undefined) throw new Failure('SilentServiceError', 'Request timeout');
    return reply;
  }

  /** Takes what the circle's relay answers. An answer may come too late. */
  receive(notice: string): void {
    const { tags, content } = Event.fromJson(parseJson(notice));
    const request = tags.find(([name]) => name === 'e')?.[1] ?? '';
    this.pendingRequests.get(request)?.answer(content);
  }
}

function dataOf(content: string, complaint: string): Record<string, unknown> {
  const { status, data, message } = read(content);
  if (status === 'success') return Object(data);
  if (typeof message === 'string') throw new Failure('RefusedByRelayError', message);
  throw new Error(complaint);
}

function read(content: string): Record<string, unknown> {
  try {
    return asObject(parseJson(content));
  } catch (error) {
    throw new Error(`Failed to parse response: ${(error as Error).message}`);
  }
}

/** Returns the key in hexadecimal; empty when this is no public key. */
function normalizePubkey(text: string): string {
  return isValidPubKey(text) ? text.toLowerCase() : Nip19.decodePubkey(text);
}
