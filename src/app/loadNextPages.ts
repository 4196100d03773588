import { dayFormat } from '../vl_common/utils/dayFormat.ts';
import { whenThereIsTime } from '../vl_common/utils/whenThereIsTime.ts';
import type { VLApp } from '../vl_common/VLApp.ts';
import { loadConversation } from './loadConversation.ts';

/** Loads the pages that most people open first before they tap: on a slow phone they would have to wait. */
export function loadNextPages({ client, localized }: VLApp): void {
  const { state } = client.login;
  const leave = state.subscribe(() => {
    if (!state.value.core) return;
    leave();
    whenThereIsTime(() => {
      loadPages().catch(console.error); // a tap tries again
      dayFormat(localized.localeNotifier.value); // for the dates in conversations
    });
  });
}

async function loadPages(): Promise<void> {
  await loadConversation();
  await import('../vl_chat/newChat/KnNewMessagePage.tsx');
  await import('../vl_chat/groups/GroupInfoPage.tsx');
  await import('../vl_call/CallPage.tsx');
}
