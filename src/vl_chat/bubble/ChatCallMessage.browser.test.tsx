import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { showWidget } from '../../../tests/support/showWidget.tsx';
import { CallMessageState } from '../../chatcore/chat/calls/CallMessage.ts';
import { ChatCallMessage } from './ChatCallMessage.tsx';

const { cancel, disconnect, inCalling, reject, timeout } = CallMessageState;

test.for([
  ['Voice callDeclined', reject, true],
  ['Voice callYou declined', reject, false],
  ['Voice callOn another call', inCalling, true],
  ['Voice callYou were on another call', inCalling, false],
  ['Voice callNo answer', timeout, false],
  ['Voice callCanceled', cancel, true],
  ['Voice call', disconnect, true],
  ['Voice callDuration 59:59', cancel, true, 3_599_999],
  ['Voice callDuration 01:00:00', cancel, false, 3_600_000],
] as const)('%s', async ([line, state, isMe, duration]) => {
  const call = { media: 'audio', state, ...(duration && { duration }) } as const;
  await showWidget(<ChatCallMessage call={call} isMe={isMe} />);
  expect(page.getByRole('button').element().textContent).toBe(line);
});
