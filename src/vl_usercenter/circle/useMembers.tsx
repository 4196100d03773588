import { useEffect } from 'react';
import type { Circle } from '../../chatcore/circle/Circle.ts';
import type { TenantInfo } from '../../chatcore/circle/hosted/TenantInfo.ts';
import { isValidPubKey } from '../../nostr/isValidPubKey.ts';
import type { SectionListViewItem } from '../../vl_common/component/list/KnSectionListView.tsx';
import type { ListViewItem } from '../../vl_common/component/list/ListViewItem.ts';
import { useOneAtATime } from '../../vl_common/page/useOneAtATime.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { useApp, useCore } from '../../vl_common/VLApp.ts';
import { AddPeopleRow } from '../../vl_common/widgets/AddPeopleRow.tsx';
import { openQRCodePage } from '../invite/openQRCodePage.tsx';
import { MemberRow } from './MemberRow.tsx';

/** Returns the members of a hosted circle, the user first, or nothing while they are not known. */
export function useMembers(circle: Circle): SectionListViewItem | undefined {
  const text = useText();
  const app = useApp();
  const { account, tenant } = useCore();
  const info = useNotifier(tenant.info);
  const [, during] = useOneAtATime();

  useEffect(() => {
    // Some names may not be known yet.
    if (info) account.getUserInfos(keysOf(info)).catch(console.error);
  }, [account, info]);

  if (!info) return undefined;
  const { currentMembers, maxMembers } = info;
  const owner = info.tenantAdminPubkey.toLowerCase();
  const everybody = new Set([account.currentPubKey, ...keysOf(info)]);
  const items = [...everybody].map((pubkey): ListViewItem => {
    const row = <MemberRow key={pubkey} pubkey={pubkey} isOwner={pubkey === owner} />;
    return { kind: 'custom', customWidget: row };
  });
  if (tenant.isAdministrator && currentMembers < maxMembers) {
    const invite = () => during(() => openQRCodePage(app, circle));
    const row = <AddPeopleRow label={text('vl_usercenter.add_member')} onTap={invite} />;
    items.push({ kind: 'custom', customWidget: row });
  }
  return {
    header: text('vl_usercenter.members', {
      count: String(currentMembers),
      most: String(maxMembers),
    }),
    items,
  };
}

function keysOf({ members }: TenantInfo): string[] {
  return members.map(({ pubkey }) => pubkey.toLowerCase()).filter(isValidPubKey);
}
