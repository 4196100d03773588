import { expect, test } from 'vitest';
import { newSigner } from '../../../tests/support/newSigner.ts';
import { Event } from '../Event.ts';
import { readFrames } from './readFrames.ts';

const ID = 'ab'.repeat(32);

test.for([
  [['OK', ID, true, ''], 'OK', { eventId: ID, status: true, message: '' }],
  [['EOSE', 's'], 'EOSE', 's'],
  [
    ['CLOSED', 's', 'auth-required: who are you?'],
    'CLOSED',
    { subscriptionId: 's', message: 'auth-required: who are you?' },
  ],
  [['NOTICE', 'slow down'], 'NOTICE', 'slow down'],
  [['NOTIFY', 'slow down'], 'NOTICE', 'slow down'],
  [['AUTH', 'challenge'], 'AUTH', 'challenge'],
] as const)('reads %j', ([frame, type, message]) => {
  expect(readFrames([JSON.stringify(frame)])).toEqual([{ type, message }]);
});

test('reads a genuine event, and refuses what only looks like one', async () => {
  const event = await Event.from({ kind: 1, content: 'é\n"\\\t\u0001/' }, await newSigner());
  const json = Event.toJson(event);
  const frameOf = (changes: object) => JSON.stringify(['EVENT', 's', { ...json, ...changes }]);
  expect(readFrames([frameOf({})])).toEqual([
    { type: 'EVENT', message: { ...event, subscriptionId: 's' } },
  ]);

  const { sig: _, ...unsigned } = json;
  const hostile = [
    frameOf({ content: 'something else' }),
    frameOf({ id: json.id.toUpperCase() }),
    frameOf({ pubkey: ID }),
    frameOf({ sig: '' }),
    frameOf({ created_at: String(json.created_at) }),
    frameOf({ created_at: 1e300 }),
    frameOf({ tags: 'p' }),
    frameOf({ tags: [null] }),
    JSON.stringify(['EVENT', 's', unsigned]),
    JSON.stringify(['EVENT', 7, json]),
    JSON.stringify(['EVENT', 's', json, json]),
    JSON.stringify(['EVENT']),
    `["EVENT",{"__proto__":${JSON.stringify(json)}}]`,
    frameOf({}).slice(0, -20),
    frameOf({ content: 'x'.repeat(5_000_000) }),
    '['.repeat(400_000),
    '["OK","x",1,""]',
    '["EOSE"]',
    '["TOSTRING"]',
    '[]',
    '{}',
    'null',
    '',
  ];
  for (const message of readFrames(hostile)) expect(message.type).toBe('refused');
});
