import type { VLApp } from '../VLApp.ts';

/** Returns what a dialog says before people leave their circle: also that something of theirs still waits there. */
export async function mentionUnsent(
  { client, localized }: Pick<VLApp, 'client' | 'localized'>,
  question: string,
): Promise<string> {
  const hasUnsent = await client.login.state.value.core?.messages.hasUnsent();
  return hasUnsent ? `${localized.text('vl_common.unsent_messages')}\n\n${question}` : question;
}
