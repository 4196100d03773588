import { setTimeout } from 'node:timers/promises';
import type { Page } from 'playwright';
import { isStill } from './isStill.ts';

/** In milliseconds, between two taps on a button that is still there after the first one. */
const PAUSES = [100, 300, 600, 900];
/** In milliseconds: for so long after a tap another one may come by mistake. */
const LATEST = 1500;

/** What can be tapped. */
interface Target {
  /** The page's title and the button's name. */
  key: string;
  x: number;
  y: number;
  /** A menu opens where a finger stays. */
  isHeld: boolean;
  /** It answers a question with more than “Cancel”. */
  isAnswer: boolean;
}

/** A button with this key or name, or else one with none of these keys. */
interface Wish {
  wanted?: string | undefined;
  tapped?: string[];
}

/**
 * Somebody who taps all that they find, and whose thumb comes down once more. `faults` says where a second tap would press
 * something that the first one has only just brought there.
 */
export class QuickThumb {
  readonly faults: string[] = [];
  private readonly tapped = new Set<string>();
  /** The ways to answers that may end what else there is to see: they come last. */
  private readonly answers: string[][] = [];

  /** `words` are what they type into the fields with these names. */
  constructor(
    private readonly page: Page,
    private readonly words: Record<string, string>,
  ) {}

  /**
   * Goes through all pages behind this one, and then to the end of what asks whether people are sure. `start` is the address
   * from which these questions are reached.
   */
  async walk(start = '/'): Promise<void> {
    await this.page.addInitScript(watchThumb);
    await this.page.evaluate(watchThumb);
    this.page.context().on('page', (other) => void other.close());
    await this.explore([], []);
    // The last ones first: the account is at the beginning, and with it the rest would go.
    for (let way = this.answers.pop(); way; way = this.answers.pop()) {
      await this.page.goto(start);
      await this.follow(way);
      await this.explore(way, []);
    }
  }

  /** Leaves out what only somebody new has to tap. */
  private async follow(way: string[]): Promise<void> {
    await this.page.getByRole('button').first().waitFor();
    for (const key of way) {
      const target = await this.find(key);
      if (target) await this.tap(target);
    }
  }

  /** Taps all that is on this page and behind it. `above` are the pages from which it was opened. */
  private async explore(way: string[], above: string[]): Promise<void> {
    let here = await this.page.evaluate(nameOfPlace);
    let last = '';
    for (;;) {
      const place = await this.page.evaluate(nameOfPlace);
      if (above.includes(place)) return;
      if (place === last) this.faults.push(`“${place}” opens twice`);
      here = place;
      const target = await this.find();
      if (!target) break;
      this.tapped.add(target.key);
      if (target.isAnswer) {
        this.answers.push([...way, target.key]);
        continue;
      }
      await this.tap(target);
      last = await this.page.evaluate(nameOfPlace);
      if (last === here || above.includes(last)) last = '';
      else await this.explore([...way, target.key], [...above, here]);
    }
    if (above.length) await this.goBack();
  }

  private async goBack(): Promise<void> {
    const back = await this.page.evaluate(findTarget, { wanted: 'Back' });
    if (back) await this.tap(back);
    else await this.page.goBack();
    await this.settle();
  }

  /** Returns the button with this key, or one that has not been tapped. */
  private async find(wanted?: string): Promise<Target | undefined> {
    for (let patience = wanted ? 20 : 3; patience > 0; patience--) {
      await this.fillFields();
      const tapped = [...this.tapped];
      const target = await this.page.evaluate(findTarget, { wanted, tapped });
      if (target) return target;
      await setTimeout(100);
    }
    return undefined;
  }

  private async fillFields(): Promise<void> {
    const fields = this.page.locator('[data-field]');
    for (const name of await this.page.evaluate(markEmptyFields))
      await fields.and(this.page.getByLabel(name)).fill(this.words[name] ?? 'Ada');
  }

  private async tap({ key, x, y, isHeld }: Target): Promise<void> {
    const { page } = this;
    if (isHeld) {
      await page.mouse.click(x, y, { button: 'right' });
      return this.settle();
    }
    const pause = PAUSES[this.tapped.size % PAUSES.length] ?? 0;
    await page.touchscreen.tap(x, y);
    await setTimeout(pause);
    const isStillThere = await page.evaluate(() => thumb.isStillThere()).catch(() => false);
    if (isStillThere) await page.touchscreen.tap(x, y);
    await setTimeout(LATEST - pause);
    const pressed = await page.evaluate(() => thumb.pressed()).catch(() => []); // a new page may have come
    this.faults.push(...pressed.map((what) => `${key} → ${what}`));
    await this.settle();
  }

  private async settle(): Promise<void> {
    await this.page.waitForLoadState();
    await this.page.waitForFunction(isStill);
  }
}

/** What `watchThumb` adds to a page. */
declare const thumb: {
  /** Whether the button that was tapped is still under the thumb, and not one to turn on and off. */
  isStillThere: () => boolean;
  /** What a second tap would have pressed since the last tap. */
  pressed: () => string[];
};

/** Runs in a page. After each tap it follows what lies under the thumb. */
function watchThumb(): void {
  /** In milliseconds: people can't have meant what has been there for less. */
  const UNSEEN = 300;
  /** In milliseconds, after the first tap: what acts at once has to wait for so long. */
  const MEANT = 1400;
  const BUTTON = 'button, a[href], label, [role=menuitem]';
  const isPatch = (one: Element) => one.parentElement === document.body && !one.firstChild;
  let [x, y, tappedAt] = [0, 0, 0];
  let button: Element | null = null;
  let pressed = new Set<string>();

  addEventListener(
    'click',
    ({ isTrusted, detail, clientX, clientY, target }) => {
      if (!isTrusted || !detail || !(target instanceof Element) || isPatch(target)) return;
      [x, y, tappedAt] = [clientX, clientY, performance.now()];
      button = target.closest(BUTTON);
      pressed = new Set();
      follow(tappedAt, button, tappedAt);
    },
    true,
  );

  function follow(tap: number, before: Element | null, since: number): void {
    const now = performance.now();
    if (tap !== tappedAt || now - tap > 1500) return;
    const all = document.elementsFromPoint(x, y);
    const isHeld = all[0] !== undefined && isPatch(all[0]);
    const there = all.find((one) => !isPatch(one))?.closest(BUTTON) ?? null;
    const cameAt = there === before ? since : now;
    if (there && there !== button && !isHeld && now - tap >= 100) {
      const acts = there.getAttribute('data-acts');
      const isTooSoon = now - cameAt < UNSEEN || (acts === '' && now - tap < MEANT);
      const name = there.getAttribute('aria-label') ?? there.textContent;
      if (isTooSoon && acts !== 'back') pressed.add(`${name}`);
    }
    requestAnimationFrame(() => follow(tap, there, cameAt));
  }

  Object.assign(globalThis, {
    thumb: {
      isStillThere: () =>
        button !== null &&
        !button.matches('[aria-pressed], :has(input)') &&
        document.elementFromPoint(x, y)?.closest(BUTTON) === button,
      pressed: () => [...pressed],
    },
  });
}

/** Runs in a page. Returns the title of what lies on top, and how many pages are below. */
function nameOfPlace(): string {
  const titles = [
    ...document.querySelectorAll('h1, h2, [role=dialog], [role=alertdialog], [role=menu]'),
  ];
  const title = titles
    .filter((one) => one.checkVisibility() && !one.closest('[inert], [data-below]'))
    .at(-1);
  const name = title?.matches('h1, h2') ? title.textContent : title?.role;
  return `${name}, ${document.querySelectorAll('[data-below]').length}`;
}

/** Runs in a page. Returns the first thing to tap that is wanted, and can be reached. */
function findTarget({ wanted, tapped = [] }: Wish): Target | undefined {
  const isOnTop = (one: Element) => one.checkVisibility() && !one.closest('[inert], [data-below]');
  const title = [...document.querySelectorAll('h1, h2')].filter(isOnTop).at(-1)?.textContent ?? '';
  const all = [
    ...document.querySelectorAll(
      'button, [role=menuitem], input[type=radio], main [class*=anchor]',
    ),
  ];
  const answers = all.filter(
    (one) => one.closest('[role=alertdialog]') && one.textContent !== 'Cancel',
  );
  for (const one of new Set([...answers, ...all])) {
    const isChoice = one.matches('[role=radio], [type=radio]');
    // Another choice would change what comes next.
    if (isChoice && !one.matches('[aria-checked=true], :checked')) continue;
    if (!isOnTop(one) || one.matches(':disabled, [aria-disabled=true]')) continue;
    const isHeld = one.matches('[class*=anchor]');
    const words = one.getAttribute('aria-label') ?? one.textContent ?? '';
    const name = isChoice ? 'a choice' : words.replace(/n(pub|sec)\S+|\d+/g, '#').slice(0, 40);
    const key = `${title}: ${name}${isHeld ? ', held' : ''}`;
    const isWanted = wanted
      ? [key, name].includes(wanted)
      : name !== 'Back' && !tapped.includes(key);
    if (!isWanted) continue;
    one.scrollIntoView({ block: 'nearest', behavior: 'instant' });
    const { left, top, width, height } = one.getBoundingClientRect();
    const [x, y] = [left + width / 2, top + height / 2];
    const hit = document.elementFromPoint(x, y);
    if (!hit || !(one.contains(hit) || hit.contains(one))) continue;
    return { key, x, y, isHeld, isAnswer: answers.includes(one) };
  }
  return undefined;
}

/** Runs in a page. Marks what nobody has filled yet, and returns the names of these fields. */
function markEmptyFields(): string[] {
  const names: string[] = [];
  for (const field of document.querySelectorAll<HTMLInputElement>('input, textarea')) {
    field.removeAttribute('data-field');
    const isText =
      ['text', 'url', 'password', 'textarea'].includes(field.type) && field.role !== 'searchbox';
    if (!isText || field.value || field.disabled || field.closest('[inert], [data-below]'))
      continue;
    const name =
      field.getAttribute('aria-label') ?? field.labels?.[0]?.textContent ?? field.placeholder;
    if (!name || !field.checkVisibility()) continue;
    field.setAttribute('data-field', '');
    names.push(name);
  }
  return names;
}
