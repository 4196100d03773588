import { expect, test } from 'vitest';
import { newMessage } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import { answerTo, propertiesOf, whyUnsent } from './messageDetails.ts';

test('whoever looks over a shoulder does not get the key of a file', () => {
  const tags = [
    ['x', 'hash'],
    ['decryption-key', 'SECRET'],
    ['decryption-nonce', 'SECRET'],
  ];
  const content = { url: 'https://files.example/1', encrypted: 'SECRET', encryptedNonce: 'SECRET' };
  const message = newMessage({
    messageId: '1',
    tags: JSON.stringify(tags),
    decryptContent: JSON.stringify({ type: '7', content }),
  });
  const details = Object.fromEntries(propertiesOf(message));
  expect(JSON.stringify(details)).not.toContain('SECRET');
  expect(details).toMatchObject({
    tags: '[["x","hash"]]',
    decryptContent: '{"type":"7","content":{"url":"https://files.example/1"}}',
  });
});

test.for([
  ['["OK","1",true,""]', 'Success'],
  ['["OK","1",false,"blocked"]', 'Failed'],
  ['["OK",1]', undefined],
  ['What?', undefined],
  [undefined, undefined],
])('a relay that answered %s', ([sendOkEvent, status]) => {
  const answer = answerTo(newMessage({ messageId: '1', sendOkEvent }));
  expect(answer && Object.fromEntries(answer).status).toBe(status);
});

test.for([
  ['["OK","1",false,"blocked","RefusedByRelayError"]', 'RefusedByRelayError'],
  ['["OK","1",false,"blocked","Error"]', undefined],
  ['["OK","1",false,"blocked"]', undefined],
  ['What?', undefined],
  [undefined, undefined],
])('a message with the answer %s is explained by %s', ([sendOkEvent, failure]) => {
  expect(whyUnsent(newMessage({ messageId: '1', sendOkEvent }))?.name).toBe(failure);
});
