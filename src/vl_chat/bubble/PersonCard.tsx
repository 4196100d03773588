import { useEffect } from 'react';
import { getUserShowName } from '../../vl_common/utils/getUserShowName.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useCore } from '../../vl_common/VLApp.ts';
import { ChatTemplateMessage } from './ChatTemplateMessage.tsx';

/** A card of the person whose key a message is, as they are now. */
export function PersonCard({ pubkey }: { pubkey: string }) {
  const { account } = useCore();
  const user = useNotifier(account.getUserNotifier(pubkey));
  useEffect(() => {
    account.getUserInfo(pubkey).catch(console.error); // asks the circle about people who are not known yet
  }, [account, pubkey]);
  return (
    <ChatTemplateMessage title={getUserShowName(user)} content={user.about} icon={user.picture} />
  );
}
