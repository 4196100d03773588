/** https://github.com/hzrd149/blossom/blob/master/buds/02.md */
import { LARGEST_CLOCK_FAULT } from '../../../chatcore/common/believableTime.ts';
import { asObject, asText } from '../../../nostr/checked.ts';
import { currentUnixTimestampSeconds } from '../../../nostr/currentUnixTimestampSeconds.ts';
import { BLOSSOM_AUTHORISATION } from '../../../nostr/signedKinds.ts';
import type { Uploader } from '../UploadNeeds.ts';
import { authorisation } from './authorisation.ts';
import { sendFile } from './sendFile.ts';

export const uploadBlossom: Uploader = async (serverUrl, file, needs, onProgress) => {
  const now = currentUnixTimestampSeconds();
  const draft = {
    kind: BLOSSOM_AUTHORISATION,
    // The server's clock may be ahead or behind, and the event has to be valid by it.
    createdAt: now - LARGEST_CLOCK_FAULT,
    content: `Upload ${file.name}`,
    tags: [
      ['t', 'upload'],
      ['expiration', String(now + LARGEST_CLOCK_FAULT)],
      ['size', String(file.size)],
      ['x', await needs.sha256Hex(file)],
    ],
  };
  const headers = {
    ...(await authorisation(draft, needs.signer)),
    'Content-Type': file.type || 'application/octet-stream',
  };
  const url = new URL('/upload', serverUrl);
  const answer = await sendFile(
    url.href,
    { method: 'PUT', headers, body: file },
    needs,
    onProgress,
  );
  const link = asObject(answer).url;
  if (!link) throw new Error(`${url.host} Bad Gateway`);
  return asText(link);
};
