/*
 * Gives two fields the same text, then types five letters into each per round, so each result is
 * the middle of 35 times.
 */
import { middleOf, time } from '../timing.ts';
import { painted, rest } from './painted.ts';

const TIMES = 7;
/**
 * 21 characters, 1428 times: 29,988 in all.
 */
const LONG_TEXT = 'The quick brown fox. '.repeat(1428);

/** Measures the time from key to letter after 30,000 characters, in turns with a bare field of the same size. */
export async function typeLongText(field: HTMLTextAreaElement): Promise<string> {
  const bare = document.createElement('textarea');
  const { font, width } = getComputedStyle(field);
  Object.assign(bare.style, { position: 'fixed', inset: '0', width, height: '240px', font });
  document.body.append(bare);
  const fields = [field, bare].map((one) => ({ one, keys: [] as number[] }));
  for (const { one } of fields) {
    one.focus();
    // Unlike setting `value`, this raises an `input` event as typing does, so the handlers of the
    // page run too.
    document.execCommand('insertText', false, LONG_TEXT);
  }
  for (let round = 0; round < TIMES; round++) {
    for (const { one, keys } of fields) {
      // The bare field covers the page, so it is hidden during the other's turn. It must be
      // visible again before it can take the focus.
      bare.hidden = one !== bare;
      one.focus();
      one.setSelectionRange(one.value.length, one.value.length);
      await rest();
      for (let i = 0; i < 5; i++) {
        keys.push(
          await time(async () => {
            document.execCommand('insertText', false, 'a');
            await painted();
          }),
        );
      }
    }
  }
  bare.remove();
  const [ours = 0, theirs = 0] = fields.map(({ keys }) => middleOf(keys));
  return `${ours.toFixed(0)} ms, in a bare field ${theirs.toFixed(0)} ms`;
}
