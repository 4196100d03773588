import { expect, vi } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { startGroup } from '../../../tests/clients/groups.ts';
import { keepChats, openChat } from '../../../tests/clients/openChat.ts';
import type { Person } from '../../../tests/clients/Person.ts';
import { MessageDBISAR } from '../../chatcore/chat/messages/MessageDBISAR.ts';
import { DiskFullError } from '../../platform/SqlStore.ts';
import { ValueNotifier } from '../../platform/ValueNotifier.ts';
import { LOCKED_VOICE, Voices } from '../../vl_common/files/Voices.ts';
import { VoiceDraftISAR } from '../drafts/VoiceDraftISAR.ts';
import type { Voice } from '../message/customMessage.ts';
import type { ChatGeneralHandler } from './ChatGeneralHandler.ts';

const PATIENCE = 20_000;
const IS_VOICE = `WHERE decryptContent LIKE '%"voice"%'`;

/** For seven seconds. */
async function talk(person: Person, { voice }: ChatGeneralHandler): Promise<void> {
  letTalk(person);
  await voice.recorder.press();
  voice.recorder.release();
}

function letTalk({ client }: Person): void {
  vi.spyOn(client.host, 'recordVoice').mockResolvedValue({
    seconds: new ValueNotifier(7),
    isCutOff: new ValueNotifier(false),
    finish: async () => new Blob(['voice 7']),
    cancel: () => {},
  });
}

const voicesIn = ({ dataController }: ChatGeneralHandler) =>
  dataController.loaded.value.messages.filter(({ type }) => type === 'custom');

test('a friend gets what was said, and no server can listen', async ({ ann, bob }) => {
  for (const person of [ann, bob]) {
    const { relay } = person.core.circle;
    keepChats(person);
    await person.leaveCircle();
    await person.enterCircle(relay);
  }
  const group = await startGroup(ann, [bob]);
  const [anns, bobs] = [await openChat(ann, group), await openChat(bob, group)];
  const uploads = vi.spyOn(ann.client.host.connections, 'httpUpload');
  await talk(ann, anns);
  await vi.waitFor(() => expect(voicesIn(anns)).toHaveLength(1));
  await vi.waitFor(() => expect(voicesIn(bobs)).toHaveLength(1), PATIENCE);
  const [heard] = voicesIn(bobs);
  const voice = Object(heard).metadata.content as Voice;
  expect(voice.mimeType).toBe(LOCKED_VOICE);
  const { file, seconds } = await Voices.of(bob.core, bob.client).open(voice);
  expect([await file.text(), seconds]).toEqual(['voice 7', 7]);
  const [, upload] = uploads.mock.calls[0] ?? [];
  expect(await new Response(upload?.body).text()).not.toMatch(/voice|audio/);
  await vi.waitFor(() => expect(voicesIn(anns)[0]).toMatchObject({ status: 'sent' }));
});

test('a voice is on the disk once people see it', async ({ ann }) => {
  const chat = await openChat(ann, await startGroup(ann, []));
  const stored = new Promise((resolve) => {
    chat.dataController.loaded.subscribe(() => {
      if (voicesIn(chat).length) resolve(ann.core.circle.database.find(MessageDBISAR, IS_VOICE));
    });
  });
  await talk(ann, chat);
  expect(await stored).toHaveLength(1);
});

test('what was said and waits outlives the app, until it is sent or deleted', async ({ ann }) => {
  keepChats(ann);
  const group = await startGroup(ann, []);
  const stepsAfterRestart = async () => {
    await ann.restartApp();
    const chat = await openChat(ann, group);
    return { chat, step: chat.voice.recorder.state.value.step };
  };
  const waitIn = async ({ voice }: ChatGeneralHandler) => {
    letTalk(ann);
    await voice.recorder.press();
    voice.recorder.interrupt();
    const { database } = ann.core.circle;
    await vi.waitFor(async () => expect(await database.find(VoiceDraftISAR)).toHaveLength(1));
  };
  await waitIn(await openChat(ann, group));
  const { chat, step } = await stepsAfterRestart();
  expect(step).toBe('kept');
  chat.voice.recorder.sendKept();
  await vi.waitFor(() => expect(voicesIn(chat)).toHaveLength(1));
  const voice = Object(voicesIn(chat)[0]).metadata.content as Voice;
  const { file, seconds } = await Voices.of(ann.core, ann.client).open(voice);
  expect([await file.text(), seconds]).toEqual(['voice 7', 7]);

  const afterSending = await stepsAfterRestart();
  expect(afterSending.step).toBe('idle');
  await waitIn(afterSending.chat);
  afterSending.chat.voice.recorder.deleteKept();
  expect((await stepsAfterRestart()).step).toBe('idle');
});

test('a call ends the recording, and what was said waits', async ({ ann }) => {
  const { voice } = await openChat(ann, await startGroup(ann, []));
  const { isCallOn } = ann.client.mediaTurn;
  letTalk(ann);
  await voice.recorder.press();
  isCallOn.value = true;
  await vi.waitFor(() => expect(voice.recorder.state.value.step).toBe('kept'));
  await voice.recorder.press();
  expect(voice.recorder.state.value.step).toBe('kept');
  voice.recorder.deleteKept();
  await voice.recorder.press();
  expect(voice.recorder.state.value.step).toBe('idle');
});

test('with a full disk what was said is back in the panel, and a reason', async ({ ann }) => {
  keepChats(ann);
  const chat = await openChat(ann, await startGroup(ann, []));
  vi.spyOn(ann.client.host.files, 'write').mockRejectedValue(new DiskFullError());
  const text = vi.spyOn(chat.app.localized, 'text');
  await talk(ann, chat);
  await vi.waitFor(() => expect(chat.voice.recorder.state.value.step).toBe('kept'));
  expect(voicesIn(chat)).toEqual([]);
  expect(text).toHaveBeenCalledWith('vl_common.device_is_full', expect.anything());
});
