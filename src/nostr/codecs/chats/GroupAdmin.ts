import { GroupActionKind } from './GroupActionKind.ts';

export interface GroupAdmin {
  pubkey: string;
  role: string;
  permissions: readonly GroupActionKind[];
}

export const GroupAdmin = {
  toJson({ pubkey, role, permissions }: GroupAdmin): string[] {
    return [pubkey, role, ...permissions.map(({ label }) => label)];
  },

  fromJson([pubkey = '', role = '', ...labels]: string[]): GroupAdmin {
    return { pubkey, role, permissions: labels.map(GroupActionKind.fromString) };
  },
};
