import { expect, onTestFinished, vi } from 'vitest';
import { test } from '../../../tests/clients/clients.ts';
import { startGroup } from '../../../tests/clients/groups.ts';
import { keepChats, noticesIn, openChat } from '../../../tests/clients/openChat.ts';
import type { Person } from '../../../tests/clients/Person.ts';
import { DiskFullError } from '../../platform/SqlStore.ts';
import { ChatFilmSender } from './ChatFilmSender.ts';
import type { ChatGeneralHandler } from './ChatGeneralHandler.ts';

const film = (seconds: number) => new Blob([`film ${seconds}`]);

/** 4K fills 100 MB within a minute. */
function largeFilm(seconds: number): Blob {
  const large = film(seconds);
  vi.spyOn(large, 'size', 'get').mockReturnValue(200 * 2 ** 20);
  return large;
}

const filmsIn = ({ dataController }: ChatGeneralHandler) =>
  dataController.loaded.value.messages.filter(({ type }) => type === 'custom');

async function openNotes(ann: Person) {
  keepChats(ann);
  const chat = await openChat(ann, await startGroup(ann, []));
  const text = vi.spyOn(chat.app.localized, 'text');
  vi.spyOn(console, 'warn').mockReturnValue();
  onTestFinished(() => void vi.restoreAllMocks());
  return { chat, text };
}

test('of all that is chosen the films go, and the chat says which do not', async ({ ann }) => {
  const { chat } = await openNotes(ann);
  const chosen = [
    film(3),
    new File(['Dear diary'], 'diary.txt'),
    largeFilm(151),
    largeFilm(150),
    film(600),
  ];
  await new ChatFilmSender(chat).sendFilms(chosen);
  expect(filmsIn(chat)).toHaveLength(3);
  expect(noticesIn(chat).slice(0, 2)).toEqual([
    { kind: 'filmsTooLarge', files: [''] },
    { kind: 'filmsNotOpened', files: ['diary.txt'] },
  ]);
});

test('the bubble of a film goes when the device is full before it is small enough', async ({
  ann,
}) => {
  const { chat, text } = await openNotes(ann);
  const { films, imageCache } = ann.client.filesOf(ann.core);
  await films();
  vi.spyOn(imageCache, 'keepFile').mockImplementation(async (name) => {
    if (!name.includes('Snapshot')) {
      expect(filmsIn(chat)).toHaveLength(1);
      throw new DiskFullError();
    }
  });
  await new ChatFilmSender(chat).sendFilms([largeFilm(60)]);
  await vi.waitFor(() => expect(filmsIn(chat)).toEqual([]));
  expect(text).toHaveBeenCalledWith('vl_common.device_is_full', expect.anything());
});
