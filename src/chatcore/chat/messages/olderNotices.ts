import type { NoticeKind } from './noticeContent.ts';

/** The sentences in which earlier versions stored notices, after the names in them. The first one that fits counts. */
const sentences: readonly [NoticeKind, string][] = [
  ['selfChatStarted', 'Note to Self chat created'],
  ['chatStarted', 'Private chat created'],
  ['groupStarted', 'Private group created'],
  ['removed', 'You have been removed from the group'],
];
const sentencesWithNames: readonly [NoticeKind, string][] = [
  ['gone', ' left the group'], // also of people whom an admin had removed
  ['joined', ' joined the group'],
  ['invitedToChat', ' invite you to join the private chat'],
  ['invitedToGroup', ' invite you to join the private group'],
];

/** Returns SQL that reads a sentence as a notice, as `noticeContent` writes it. Other sentences stay. */
export function readOlderNotice(column: string): string {
  const sentence = `iif(${column} LIKE '%!', substr(${column}, 1, length(${column}) - 1), ${column})`;
  const plain = sentences.map(
    ([kind, words]) => `WHEN ${sentence} LIKE '${words}' THEN json_object('kind', '${kind}')`,
  );
  const named = sentencesWithNames.map(([kind, words]) => {
    const name = `trim(substr(${sentence}, 1, length(${sentence}) - ${words.length}))`;
    return `WHEN ${sentence} LIKE '_%${words}' THEN json_object('kind', '${kind}', 'name', ${name})`;
  });
  return `CASE ${[...plain, ...named].join(' ')} ELSE ${column} END`;
}
