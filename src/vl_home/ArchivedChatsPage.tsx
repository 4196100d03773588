import { KnIcon } from '../vl_common/component/KnIcon.tsx';
import { KnText } from '../vl_common/component/KnText.tsx';
import { KnAppBar } from '../vl_common/component/page/KnAppBar.tsx';
import { KnScaffold } from '../vl_common/component/page/KnScaffold.tsx';
import type { SessionKeeper } from '../vl_common/hub/SessionKeeper.ts';
import { Adapt } from '../vl_common/utils/Adapt.ts';
import { useNotifier } from '../vl_common/utils/useNotifier.ts';
import { useText } from '../vl_common/utils/useText.ts';
import { useCore } from '../vl_common/VLApp.ts';
import { ColorToken } from '../vl_theme/ColorToken.ts';
import { SessionListView } from './SessionListView.tsx';
import styles from './SessionListWidget.module.css';
import { useSessionKeeper } from './useSessionKeeper.ts';

/** The chats that people have put aside. */
export function ArchivedChatsPage() {
  const text = useText();
  const keeper = useSessionKeeper();
  return (
    <KnScaffold
      appBar={<KnAppBar title={text('vl_chat.archived_chats')} />}
      backgroundColor={ColorToken.surface}
    >
      {keeper && <ArchivedSessions keeper={keeper} />}
    </KnScaffold>
  );
}

function ArchivedSessions({ keeper }: { keeper: SessionKeeper }) {
  const text = useText();
  const core = useCore();
  const sessions = useNotifier(keeper.archivedSessions);
  if (sessions?.length)
    return <SessionListView label={text('vl_chat.archived_chats')} {...{ sessions, core }} />;
  return (
    <div className={styles.empty}>
      <KnIcon icon="archive" size={Adapt.px(120)} />
      <KnText.titleMedium textAlign="center">
        {text('vl_chat.no_archived_chats')}
      </KnText.titleMedium>
    </div>
  );
}
