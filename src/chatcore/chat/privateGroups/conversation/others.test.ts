import { expect } from 'vitest';
import { test } from '../../../../../tests/clients/clients.ts';
import { startGroup } from '../../../../../tests/clients/groups.ts';
import { Event } from '../../../../nostr/Event.ts';
import { remove } from '../../../common/database/recordType.ts';
import { MessageDBISAR } from '../../messages/MessageDBISAR.ts';

const OFFER = 25050;

test('who handles a kind of event gets what came, writes with its keys, and tells afterwards', async ({
  ann,
  bob,
}) => {
  const { privateGroupId } = await startGroup(ann, [bob]);
  const { database } = bob.core.circle;
  const told: [text: string, messages: number][] = [];
  bob.core.groups.handlers.push({
    kinds: [OFFER],
    read: async (events, id) => ({
      writes: [remove(MessageDBISAR, 'WHERE groupId = ?', [id])],
      tell: async () => {
        const left = await database.find(MessageDBISAR, 'WHERE groupId = ?', [id]);
        told.push([events.map(({ content }) => content).join(), left.length]);
      },
    }),
  });
  const group = ann.core.groups.getPrivateGroupNotifier(privateGroupId).value;
  const offer = await Event.from({ kind: OFFER, content: 'offer' }, ann.signer);
  await ann.core.groups.chat.sendMessageToMLSGroup(group, offer);
  await expect.poll(() => told).toEqual([['offer', 0]]);
});
