import { useEffect } from 'react';
import { getUserShowName } from '../../vl_common/utils/getUserShowName.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useCore } from '../../vl_common/VLApp.ts';
import { ChatTemplateMessage } from './ChatTemplateMessage.tsx';

/** Somebody whom a message is about, as they are now. */
export function PersonCard({ pubkey }: { pubkey: string }) {
  const { account } = useCore();
  const user = useNotifier(account.getUserNotifier(pubkey));
  useEffect(() => {
    account.getUserInfo(pubkey).catch(console.error); // asks the circle for whom it does not know yet
  }, [account, pubkey]);
  return (
    <ChatTemplateMessage title={getUserShowName(user)} content={user.about} icon={user.picture} />
  );
}
