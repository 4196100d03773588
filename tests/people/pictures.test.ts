/*
 * Plays a small story among three people and puts three screenshots of Ada's phone side by side
 * into one picture for the docs. A fourth page never signs up: it serves as an easel, first for
 * the profile pictures and at the end for the whole. The steps wait for one another, so that the
 * messages stand in the same order each time.
 */
import type { Page } from 'playwright';
import { follow, join, readInvitation, startGroup, write } from './chatting.ts';
import { expect, test } from './people.ts';
import { signUp } from './signUp.ts';

const GAP = 24;

/** Draws the README's picture anew: `PICTURES=1 npx vitest run pictures`. */
test.runIf(process.env.PICTURES)(
  'the first screen, the chats and a conversation',
  async ({ person }) => {
    const ada = await person();
    // This has to come before Ada signs up, while the first screen is still there.
    const welcome = await ada.screenshot();
    const [ben, cem, easel] = await Promise.all([person(), person(), person()]);
    // Each argument holds two colours, and the percentage joins the second: the sky blends up to
    // 60% and the land is reached at 61%, which leaves a sharp slanted edge between them.
    const landscape = async (sky: string, land: string) => {
      await easel.setContent(
        `<body style="margin:0"><div style="height:390px;background:linear-gradient(165deg,${sky} 60%,${land} 61%)">`,
      );
      return easel.screenshot({ clip: { x: 0, y: 0, width: 390, height: 390 } });
    };
    await signUp(ada, 'Ada', await landscape('#fde68a,#fb923c', '#9a3412,#431407'));
    await signUp(ben, 'Ben', await landscape('#bae6fd,#38bdf8', '#15803d,#14532d'));
    await signUp(cem, 'Cem', await landscape('#fbcfe8,#a78bfa', '#3730a3,#1e1b4b'));
    const link = await readInvitation(ada);
    await follow(ben, link);
    await write(ben, 'Your cake was wonderful!');
    await follow(cem, link);
    await write(cem, 'Can I borrow your bike tomorrow?');
    for (const [name, text] of [
      ['Ben', 'Your cake'],
      ['Cem', 'Can I'],
    ] as const) {
      await join(ada, name);
      await expect(ada.getByRole('main').last().getByText(text)).toBeVisible();
      await ada.getByRole('button', { name: 'Back' }).click();
    }
    await startGroup(ada, 'Sunday picnic', ['Ben', 'Cem']);
    await write(ada, 'Who is coming to the lake on Sunday?');
    // Ada has to see the last text of one person before the next one writes.
    for (const [page, ...texts] of [
      [ben, 'Me! I’ll bring the big blanket', 'And lemonade 🍋'],
      [cem, 'Count me in. Is 2 o’clock fine?'],
    ] as const) {
      await page.getByRole('button', { name: 'Back' }).click();
      await join(page, 'Sunday picnic');
      await expect(page.getByRole('main').last().getByText('Who is coming')).toBeVisible();
      for (const text of texts) await write(page, text);
      await expect(
        ada
          .getByRole('main')
          .last()
          .getByText(texts.at(-1) ?? ''),
      ).toBeVisible();
    }
    await write(ada, 'Perfect, see you there ☀️');
    const conversation = await ada.screenshot({ animations: 'disabled' });
    await ada.getByRole('button', { name: 'Back' }).click();
    // Waits until the conversation has gone, or it could still cover the list in the picture.
    await expect(ada.getByRole('button', { name: 'Back' })).toHaveCount(0);
    const chats = await ada.screenshot({ animations: 'disabled' });
    // The conversation was taken before the list but stands after it here.
    await frame(easel, [welcome, chats, conversation]);
  },
  300_000,
);

async function frame(easel: Page, screens: Buffer[]): Promise<void> {
  const images = screens.map(
    (png) => `<img src="data:image/png;base64,${png.toString('base64')}">`,
  );
  const { width = 0, height = 0 } = easel.viewportSize() ?? {};
  // There is a gap before, between and after the screens. Three screens of 390 by 844 need 3 *
  // (390 + 24) + 24 = 1266 by 844 + 48 = 892.
  await easel.setViewportSize({
    width: screens.length * (width + GAP) + GAP,
    height: height + 2 * GAP,
  });
  // The images need a set width, since the screenshots have two pixels for each CSS pixel when
  // pictures are made.
  await easel.setContent(`<style>
    body { display: flex; gap: ${GAP}px; margin: ${GAP}px }
    img { width: ${width}px; border-radius: 32px; box-shadow: 0 2px 12px #0005 }
  </style>${images.join('')}`);
  await easel.screenshot({ path: 'docs/chats.png', omitBackground: true });
}
