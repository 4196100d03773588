import type { ChatCoreManager } from '../../chatcore/ChatCoreManager.ts';

/** A file in a chat. Whoever sends it has chosen its server, which learns who reads the message, and when. */
export interface SentFile {
  /** Empty while it is only on this device. */
  url: string;
  /** The public key of its sender. */
  sender: string;
  /** Whether the user has written in the chat. */
  hasWritten: boolean;
}

/**
 * Returns whether a file may be fetched without a tap. Where the user writes, others may use any server. Elsewhere it has to
 * be one that does not belong to its sender, or one from which the user has opened something of theirs.
 */
export function mayFetch({ url, sender, hasWritten }: SentFile, core: ChatCoreManager): boolean {
  const { account, groups } = core;
  const isInMessage = !url || url.startsWith('data:');
  if (isInMessage || sender === account.currentPubKey) return true;
  const host = hostOf(url);
  if (account.getUserNotifier(sender).value.openedServers.includes(host)) return true;
  return !groups.strangers.value.has(sender) && (hasWritten || isNeutral(url, core));
}

/** Notes that the user has opened a file. From then on what its sender has on that server is fetched without a tap. */
export async function noteOpened(file: SentFile, core: ChatCoreManager): Promise<void> {
  if (mayFetch(file, core)) return;
  const { openedServers } = core.account.getUserNotifier(file.sender).value;
  const changes = { openedServers: [...openedServers, hostOf(file.url)] };
  await core.account.saveUserToDB(file.sender, changes);
}

/** Whether a file lies with the circle, with the operator, or on the server that the user has chosen. */
function isNeutral(url: string, { circle, circleConfig }: ChatCoreManager): boolean {
  if (/^s3:/i.test(url)) return true; // the storage of a hosted circle
  const { fileServer, pomfHost = '' } = circle.needs.operator;
  const { selectedFileServerUrl, isStorageChosen } = circleConfig.current.value;
  const chosen = isStorageChosen ? '' : selectedFileServerUrl;
  const known = [circle.relay, fileServer.url, chosen, `https://${pomfHost}`];
  const host = hostOf(url);
  return known.map(hostOf).some((one) => one && (host === one || host.endsWith(`.${one}`)));
}

function hostOf(url: string): string {
  return URL.canParse(url) ? new URL(url).hostname : '';
}
