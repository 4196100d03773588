import { isValidElement } from 'react';
import type { PageEntry } from '../navigator/PageStack.ts';
import type { VLApp } from '../VLApp.ts';

/** Opens the chat whose notice was tapped, or closes the pages above it. If it was deleted, people see the list. */
export async function openTappedChat(
  chatId: string,
  { client, modules, navigator, overlays }: VLApp,
): Promise<void> {
  overlays.closeAll();
  const { sessions } = client.hub;
  const session = await sessions?.getSessionModel(chatId);
  if (!session) return navigator.popToRoot();
  const { stack } = navigator;
  const pages = stack.entries.value;
  const place = pages.findLastIndex((page) => chatOf(page) === chatId);
  if (place >= 0) {
    for (const covering of pages.slice(place + 1)) await stack.close(covering);
    return;
  }
  // Back leads to the list, however many notices people tap.
  const isPushWithReplace = pages.slice(-1).some((page) => chatOf(page) !== undefined);
  await modules.module('vl_chat')?.ChatMessagePage(session, { isPushWithReplace });
}

/** Returns the id of the chat that a page shows. It is the page's key, and other pages have none. */
function chatOf({ page }: PageEntry): string | undefined {
  return (isValidElement(page) && page.key) || undefined;
}
