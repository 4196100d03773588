import { useContext } from 'react';
import { KnButton } from '../../vl_common/component/button/KnButton.tsx';
import { KnSectionListView } from '../../vl_common/component/list/KnSectionListView.tsx';
import { ClosePageContext } from '../../vl_common/component/page/ClosePageContext.ts';
import { KnAppBar } from '../../vl_common/component/page/KnAppBar.tsx';
import { KnScaffold } from '../../vl_common/component/page/KnScaffold.tsx';
import { useText } from '../../vl_common/utils/useText.ts';
import type { VLApp } from '../../vl_common/VLApp.ts';

const reasons = [
  'vl_chat.report_reason_spam',
  'vl_chat.report_reason_violence',
  'vl_chat.report_reason_child_abuse',
  'vl_chat.report_reason_pornography',
  'vl_chat.report_reason_copyright',
  'vl_chat.report_reason_illegal_drugs',
  'vl_chat.report_reason_personal_details',
];

export const ReportDialog = {
  /** Returns whether people have said what is wrong with the message. */
  async show({ navigator }: VLApp): Promise<boolean> {
    return (await navigator.pushPage<boolean>(<ReportPage />, 'present')) ?? false;
  },
};

function ReportPage() {
  const text = useText();
  const closePage = useContext(ClosePageContext);
  const cancel = (
    <KnButton.text onTap={() => closePage?.()}>{text('vl_common.cancel')}</KnButton.text>
  );
  const items = reasons.map((reason) => ({
    kind: 'custom' as const,
    title: text(reason),
    leadsOn: false,
    onTap: () => closePage?.(true),
  }));
  const header = text('vl_chat.report_reason_title');
  const footer = text('vl_chat.report_content');
  return (
    <KnScaffold
      appBar={
        <KnAppBar leading={false} title={text('vl_chat.message_menu_report')} actions={cancel} />
      }
    >
      <KnSectionListView items={[{ header, items, footer }]} />
    </KnScaffold>
  );
}
