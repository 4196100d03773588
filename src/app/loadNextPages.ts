import { whenThereIsTime } from '../vl_common/utils/whenThereIsTime.ts';
import type { VLApp } from '../vl_common/VLApp.ts';

/** What most people tap first is there when they do: on a slow phone, loading it takes longer than a finger waits. */
export function loadNextPages({ client }: VLApp): void {
  const { state } = client.login;
  const leave = state.subscribe(() => {
    if (!state.value.core) return;
    leave();
    whenThereIsTime(() => loadPages().catch(console.error)); // a tap tries again
  });
}

async function loadPages(): Promise<void> {
  await import('../vl_chat/session/ChatMessagePage.tsx');
  await import('../vl_chat/newChat/KnNewMessagePage.tsx');
  await import('../vl_chat/groups/GroupInfoPage.tsx');
  await import('../vl_call/CallPage.tsx');
}
