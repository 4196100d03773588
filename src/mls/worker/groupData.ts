/** What the groups' own extension tells all members, as JSON. */
import { utf8ToBytes } from '@noble/hashes/utils.js';
import type { ClientState, Extension } from 'ts-mls';
import { asList, asObject, asText, parseJson } from '../../nostr/checked.ts';
import { Unreadable } from '../../nostr/Unreadable.ts';

export const GROUP_DATA_EXTENSION = 62190;

const PUBLIC_KEY = /^[0-9a-f]{64}$/;

export interface GroupData {
  /** The name under which relays know the group. */
  nostr_group_id: string;
  name: string;
  description: string;
  admin_pubkeys: string[];
  relays: string[];
}

export function groupDataOf({ groupContext }: Pick<ClientState, 'groupContext'>): GroupData {
  return decodeGroupData(groupContext.extensions);
}

export function encodeGroupData(data: GroupData): Extension[] {
  const extensionData = utf8ToBytes(JSON.stringify(data));
  return [{ extensionType: GROUP_DATA_EXTENSION, extensionData }];
}

/** Fails when there is another extension: a group has only this one. */
export function decodeGroupData([extension, ...others]: Extension[]): GroupData {
  if (extension?.extensionType !== GROUP_DATA_EXTENSION || others.length) {
    throw new Unreadable('The group is of another kind');
  }
  const data = asObject(parseJson(new TextDecoder().decode(extension.extensionData)));
  const nostr_group_id = asText(data.nostr_group_id);
  const admin_pubkeys = asList(data.admin_pubkeys).map(asText);
  if (![nostr_group_id, ...admin_pubkeys].every((id) => PUBLIC_KEY.test(id))) {
    throw new Unreadable('The group data names nobody');
  }
  return {
    nostr_group_id,
    name: asText(data.name),
    description: asText(data.description),
    admin_pubkeys,
    relays: asList(data.relays).map(asText),
  };
}
