import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';
import { getPublicName } from '../../vl_common/utils/getUserShowName.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import type { VLApp } from '../../vl_common/VLApp.ts';
import styles from './Mention.module.css';

interface MentionProps {
  pubkey: string;
  app: VLApp;
  core: ChatCoreManager;
}

/** Somebody whom a message names. A tap opens their page. */
export function Mention({ pubkey, app, core }: MentionProps) {
  const user = useNotifier(core.account.getUserNotifier(pubkey));
  return (
    <button
      type="button"
      className={styles.mention}
      onClick={(event) => {
        event.stopPropagation();
        void app.modules.module('vl_chat')?.ContactUserInfoPage({ pubkey });
      }}
    >
      @<bdi>{getPublicName(user)}</bdi>
    </button>
  );
}
