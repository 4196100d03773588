import { expect, onTestFinished, test, vi } from 'vitest';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { VoiceRecorder } from './VoiceRecorder.ts';

function startRecorder() {
  const recordings: ReturnType<typeof newRecording>[] = [];
  const needs = {
    prepare: vi.fn(),
    record: vi.fn(async () => {
      recordings.push(newRecording());
      return recordings.at(-1) ?? newRecording();
    }),
    send: vi.fn(async () => {}),
    keepDraft: vi.fn(async () => {}),
    forgetDraft: vi.fn(),
    tellTooShort: vi.fn(),
    showFailure: vi.fn(),
  };
  return { recorder: new VoiceRecorder(needs), recordings, ...needs };
}

function newRecording() {
  const seconds = new ValueNotifier(0);
  return {
    seconds,
    isCutOff: new ValueNotifier(false),
    finish: vi.fn(async () => new Blob()),
    cancel: vi.fn(),
  };
}

async function startTalking(seconds: number) {
  const started = startRecorder();
  await started.recorder.press();
  const [recording] = started.recordings;
  if (!recording) throw new Error('Nobody records');
  recording.seconds.value = seconds;
  return { ...started, recording };
}

const settle = () => new Promise((resolve) => setTimeout(resolve));

test.each([
  { seconds: 0.9, ups: [], sent: 0, short: 1 },
  { seconds: 1, ups: [], sent: 1, short: 0 },
  { seconds: 5, ups: [31, 20], sent: 0, short: 0 },
  { seconds: 5, ups: [31, 20, 9], sent: 1, short: 0 },
  { seconds: 5, ups: [29], sent: 1, short: 0 },
])('$seconds s, slid up by $ups: $sent sent', async ({ seconds, ups, sent, short }) => {
  const { recorder, send, tellTooShort } = await startTalking(seconds);
  for (const distance of ups) recorder.move(distance);
  recorder.release();
  await settle();
  expect(send).toHaveBeenCalledTimes(sent);
  expect(tellTooShort).toHaveBeenCalledTimes(short);
  expect(recorder.state.value.step).toBe('idle');
});

test('a voice of a minute goes by itself, and once', async () => {
  const { recorder, recording, send } = await startTalking(59.9);
  recording.seconds.value = 60;
  recorder.release();
  await settle();
  expect(send).toHaveBeenCalledExactlyOnceWith({ file: expect.any(Promise), seconds: 60 });
});

test('after a minute a finger that has slid up still decides', async () => {
  const { recorder, recording, send } = await startTalking(59.9);
  recorder.move(31);
  recording.seconds.value = 60;
  recorder.release();
  await settle();
  expect(send).not.toHaveBeenCalled();
  expect(recording.cancel).toHaveBeenCalledOnce();
});

test('whatever ends a recording, what was said waits until people send or delete it', async () => {
  const { recorder, recording, send, keepDraft, forgetDraft } = await startTalking(7);
  recording.isCutOff.value = true;
  recorder.release();
  await settle();
  expect(recorder.state.value).toMatchObject({ step: 'kept', voice: { seconds: 7 } });
  expect(keepDraft).toHaveBeenCalledOnce();
  expect(send).not.toHaveBeenCalled();
  send.mockRejectedValueOnce(new Error('The device is full'));
  recorder.sendKept();
  await settle();
  expect(recorder.state.value).toMatchObject({ step: 'kept', voice: { seconds: 7 } });
  expect(forgetDraft).not.toHaveBeenCalled();
  recorder.cancel();
  recorder.release();
  expect(forgetDraft).not.toHaveBeenCalled();
  recorder.deleteKept();
  expect(forgetDraft).toHaveBeenCalledOnce();
  recorder.sendKept();
  expect(send).toHaveBeenCalledTimes(1);
});

test('a voice that could not be stored waits until the next one has been said', async () => {
  const { recorder, recordings, send, keepDraft } = await startTalking(7);
  let fail = () => {};
  send.mockReturnValueOnce(
    new Promise((_, reject) => {
      fail = () => reject(new Error('The device is full'));
    }),
  );
  recorder.release();
  await recorder.press();
  fail();
  await settle();
  expect(recorder.state.value.step).toBe('recording');
  const [, next] = recordings;
  if (next) next.seconds.value = 3;
  recorder.interrupt();
  await settle();
  expect(recorder.state.value).toMatchObject({ step: 'kept', voice: { seconds: 3 } });
  recorder.deleteKept();
  await settle();
  expect(recorder.state.value).toMatchObject({ step: 'kept', voice: { seconds: 7 } });
  expect(keepDraft).toHaveBeenLastCalledWith(expect.objectContaining({ seconds: 7 }));
});

test('a press just after a recording was ended from outside takes nothing from it', async () => {
  const { recorder, record } = await startTalking(7);
  recorder.interrupt();
  await recorder.press();
  expect(record).toHaveBeenCalledTimes(1);
  expect(recorder.state.value).toMatchObject({ step: 'kept', voice: { seconds: 7 } });
});

test('a finger that leaves while the browser still asks records nothing', async () => {
  const { recorder, record, send } = startRecorder();
  const first = newRecording();
  let allow = () => {};
  const answer = new Promise<typeof first>((resolve) => {
    allow = () => resolve(first);
  });
  record.mockReturnValueOnce(answer);
  const pressing = recorder.press();
  await settle();
  recorder.release();
  const next = recorder.press();
  expect(record).toHaveBeenCalledTimes(1);
  allow();
  await Promise.all([pressing, next]);
  expect(first.cancel).toHaveBeenCalledOnce();
  expect(recorder.state.value.step).toBe('recording');
  expect(send).not.toHaveBeenCalled();
});

test('after a second without any sound people hear of it once', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { recorder, recording, showFailure, tellTooShort } = await startTalking(0);
  vi.advanceTimersByTime(999);
  expect(showFailure).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(showFailure).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ name: 'SilentMicrophoneError' }),
  );
  recorder.release();
  expect(recording.cancel).toHaveBeenCalledOnce();
  expect(tellTooShort).not.toHaveBeenCalled();
});

test('without a microphone people hear why, and nothing runs', async () => {
  const { recorder, record, showFailure } = startRecorder();
  const refusal = new Error('Refused');
  record.mockRejectedValueOnce(refusal);
  await recorder.press();
  expect(showFailure).toHaveBeenCalledExactlyOnceWith(refusal);
  expect(recorder.state.value.step).toBe('idle');
});
