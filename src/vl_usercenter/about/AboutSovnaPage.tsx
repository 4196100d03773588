import { useEffect } from 'react';
import type { IconName } from '../../vl_common/component/image/images.ts';
import { KnSectionListView } from '../../vl_common/component/list/KnSectionListView.tsx';
import type { ListViewItem } from '../../vl_common/component/list/ListViewItem.ts';
import { KnAppBar } from '../../vl_common/component/page/KnAppBar.tsx';
import { KnScaffold } from '../../vl_common/component/page/KnScaffold.tsx';
import { openWebPage } from '../../vl_common/page/openWebPage.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { useApp } from '../../vl_common/VLApp.ts';
import { askForReview } from '../review/askForReview.ts';

/** Shows which version this is, and who stands behind it. Web pages that the operator doesn't have get no row. */
export function AboutSovnaPage() {
  const text = useText();
  const { client } = useApp();
  const { webPages } = client.needs.operator;
  useEffect(() => askForReview(client), [client]);

  const link = (icon: IconName, title: string, address?: string): ListViewItem[] =>
    address ? [{ kind: 'label', icon, title, onTap: () => openWebPage(address) }] : [];
  const contact = link('chat_bubble', text('vl_usercenter.contact_us'), webPages?.contact);
  const version: ListViewItem = {
    kind: 'custom',
    icon: 'icon_setting_version',
    title: text('vl_usercenter.version'),
    trailing: import.meta.env.VITE_APP_VERSION,
  };
  const about = [
    version,
    ...link('link', 'GitHub', webPages?.sourceCode),
    ...link('description', text('vl_login.terms_of_service'), webPages?.termsOfService),
    ...link('shield', text('vl_login.privacy_policy'), webPages?.privacyPolicy),
  ];
  return (
    <KnScaffold appBar={<KnAppBar title={text('vl_usercenter.about_sovna')} />}>
      <KnSectionListView
        items={[
          ...(contact.length ? [{ items: contact }] : []),
          { header: text('vl_usercenter.about_sovna'), items: about },
        ]}
      />
    </KnScaffold>
  );
}
