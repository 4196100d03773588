import { existsSync, readFileSync } from 'node:fs';
import { type Event, verifyEvent } from 'nostr-tools/pure';
import { secondsNow, tagOf } from './relay/events.ts';
import { replaceFile } from './replaceFile.ts';

const TENANT_INFORMATION = 20101;
const RENAME = 20102;
const DELETE_TENANT = 20103;
const REMOVE_MEMBER = 20201;
const LIST_MEMBERS = 20202;
const GET_INVITATION = 20210;
const RENEW_INVITATION = 20214;
/** Group messages and gift wraps. Each is signed with a new key, so it doesn't tell whether its author is a member. */
const anonymousKinds = [445, 1059];
const managementKinds = [
  RENAME,
  DELETE_TENANT,
  REMOVE_MEMBER,
  LIST_MEMBERS,
  GET_INVITATION,
  RENEW_INVITATION,
];

export interface Tenant {
  id: string;
  name: string;
  /** Without an administrator the tenant belongs to the first person who joins. */
  administrator: string;
  /** Public key to role. */
  members: Map<string, string>;
  invitationCode: string;
}

interface TenantsOptions {
  /** Name and port of the hosted service. */
  host: string;
  /** What a member gets for uploads. */
  storageAccess: () => object;
  clearFiles: (prefix: string) => number;
  file: string;
  maxMembers?: number;
}

type ManagementReply = { status: 'success'; data: object } | { status: 'error'; message: string };
type HttpReply = [status: number, body: object];

/** Hosted circles for development: one tenant per relay path, the HTTP API under /api/ and the management events. */
export class Tenants {
  readonly all = new Map<string, Tenant>();
  private readonly maxMembers: number;

  constructor(private readonly options: TenantsOptions) {
    this.maxMembers = options.maxMembers ?? 50;
    if (!existsSync(options.file)) return;
    for (const saved of JSON.parse(readFileSync(options.file, 'utf8'))) {
      this.all.set(saved.id, { ...saved, members: new Map(saved.members) });
    }
  }

  create(id: string, given: Partial<Omit<Tenant, 'id' | 'members'>> = {}): Tenant {
    const administrator = given.administrator ?? '';
    const members = new Map(administrator ? [[administrator, 'admin']] : []);
    const tenant = { name: id, invitationCode: newCode(), ...given, id, administrator, members };
    this.all.set(id, tenant);
    this.save();
    return tenant;
  }

  /** Returns why this tenant's relay refuses an event, or nothing if it takes it. */
  refusalOf(id: string, { kind, pubkey }: Event): string | undefined {
    const tenant = this.all.get(id);
    if (!tenant) return 'blocked: tenant not found';
    const isAllowed = anonymousKinds.includes(kind) || tenant.members.has(pubkey);
    return isAllowed ? undefined : 'restricted: not a member of this tenant';
  }

  /** Returns why these users may not read in this tenant's relay, or nothing if one of them may. */
  readingRefusalOf(id: string, users: Iterable<string>): string | undefined {
    const tenant = this.all.get(id);
    if (!tenant) return 'blocked: tenant not found';
    const isAllowed = [...users].some((user) => tenant.members.has(user));
    return isAllowed ? undefined : 'restricted: not a member of this tenant';
  }

  /** Returns the reply to a management event, or nothing for other events. */
  manage(id: string, event: Event): ManagementReply | undefined {
    const tenant = this.all.get(id);
    if (!tenant || !managementKinds.includes(event.kind)) return undefined;
    const reply = this.change(tenant, event);
    this.save();
    return reply;
  }

  private change(tenant: Tenant, event: Event): ManagementReply {
    if (event.kind === LIST_MEMBERS) return success({ members: memberList(tenant) });
    if (event.pubkey !== tenant.administrator) return failure('Only the administrator may do this');
    switch (event.kind) {
      case RENAME: {
        const name = nameIn(event.content);
        if (!name) return failure('The new name is missing');
        tenant.name = name;
        return success({ name });
      }
      case DELETE_TENANT:
        this.all.delete(tenant.id);
        return success({});
      case REMOVE_MEMBER:
        return tenant.members.delete(tagOf(event, 'member_pubkey') ?? '')
          ? success({})
          : failure('No such member');
      case RENEW_INVITATION:
        tenant.invitationCode = newCode();
    }
    return success({ code: tenant.invitationCode });
  }

  /** One request of the HTTP API; its body is a signed event. */
  answer(path: string, event: Event): HttpReply {
    const isFresh = Math.abs(event.created_at - secondsNow()) < 600;
    if (!isFresh || !verifyEvent(event)) return [401, { error: 'Invalid signature' }];
    const kind = path === '/api/tenant-info' ? TENANT_INFORMATION : 1;
    if (event.kind !== kind) return [400, { error: `The event must be of kind ${kind}` }];
    if (path === '/api/relay-address') return [200, { relays: this.relaysOf(event.pubkey) }];
    if (path === '/api/join-with-invitation') return this.join(event);

    const tenant = this.all.get(tagOf(event, 'tenant_id') ?? '');
    if (!tenant) return [404, { code: 'TENANT_NOT_FOUND' }];
    if (!tenant.members.has(event.pubkey)) return [403, { code: 'NOT_A_MEMBER' }];
    if (path === '/api/tenant-info') return [200, success(this.informationOf(tenant))];
    if (path === '/api/s3') return [200, { success: true, data: this.storageOf(tenant) }];
    if (path === '/api/delete-tenant-files')
      return [200, { success: true, data: this.deleteFiles(tenant) }];
    return [404, { error: 'No such path' }];
  }

  private join(event: Event): HttpReply {
    const { pubkey } = event;
    const code = tagOf(event, 'invitation_code');
    const tenant = [...this.all.values()].find(({ invitationCode }) => invitationCode === code);
    if (!tenant) return [404, { code: 'INVITATION_NOT_FOUND' }];
    const isMember = tenant.members.has(pubkey);
    if (!isMember && tenant.members.size >= this.maxMembers)
      return [403, { code: 'MEMBER_LIMIT_REACHED' }];
    tenant.administrator ||= pubkey;
    const role = pubkey === tenant.administrator ? 'admin' : 'member';
    tenant.members.set(pubkey, role);
    this.save();
    const data = {
      tenant_id: tenant.id,
      member_pubkey: pubkey,
      role,
      added_via: 'invitation',
      relay_url: this.relayUrlOf(tenant),
    };
    return [200, success(data)];
  }

  private relaysOf(publicKey: string): object[] {
    const own = [...this.all.values()].filter(({ members }) => members.has(publicKey));
    return own.map((tenant) => ({
      tenant_id: tenant.id,
      tenant_name: tenant.name,
      relay_url: this.relayUrlOf(tenant),
      base_domain: this.options.host,
      subscription_status: 'active',
    }));
  }

  private relayUrlOf({ id }: Tenant): string {
    return `ws://${this.options.host}/${id}`;
  }

  private informationOf(tenant: Tenant): object {
    return {
      tenant_id: tenant.id,
      name: tenant.name,
      max_members: this.maxMembers,
      current_members: tenant.members.size,
      tenant_admin_pubkey: tenant.administrator,
      members: memberList(tenant),
    };
  }

  private storageOf({ id }: Tenant): object {
    return { ...this.options.storageAccess(), path_prefix: `tenant-${id}` };
  }

  private deleteFiles({ id }: Tenant): object {
    const deleted = this.options.clearFiles(`tenant-${id}/`);
    return { tenant_id: id, deleted_count: deleted, total_count: deleted };
  }

  private save(): void {
    const tenants = [...this.all.values()].map((tenant) => ({
      ...tenant,
      members: [...tenant.members],
    }));
    replaceFile(this.options.file, JSON.stringify(tenants));
  }
}

function memberList({ members }: Tenant): object[] {
  return [...members].map(([pubkey, role]) => ({ pubkey, role }));
}

function nameIn(content: string): string {
  try {
    return String(JSON.parse(content).name ?? '');
  } catch {
    return '';
  }
}

function newCode(): string {
  return crypto.randomUUID().slice(0, 8);
}

function success(data: object): ManagementReply {
  return { status: 'success', data };
}

function failure(message: string): ManagementReply {
  return { status: 'error', message };
}
