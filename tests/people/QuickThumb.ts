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
  /** It leads back, and comes after all others. */
  isWayOut: boolean;
  /** Nothing else there is left to tap, but for the ways out. */
  isLast: boolean;
}

/** What a step back closes: pages that lie above others, and what lies above all pages. */
const LAYERS = ['[data-below]', '[role$=dialog]:not([inert]), [role=menu]'];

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
      await this.page.getByRole('button').first().waitFor();
      if (await this.follow(way)) await this.explore(way, []);
    }
  }

  /** Returns false if the way leads nowhere any more, as to a chat that has been deleted. */
  private async follow(way: string[]): Promise<boolean> {
    for (const key of way) {
      const target = await this.find(key);
      if (!target) return false;
      await this.tap(target);
    }
    return true;
  }

  /**
   * Taps all that is on this page and behind it. `above` are the pages from which it was opened. Returns false if a button
   * has led back there before the others were tapped.
   */
  private async explore(way: string[], above: string[]): Promise<boolean> {
    let place = await this.place();
    let last = '';
    let isDone = true;
    for (;;) {
      const here = await this.place();
      if (above.length && (!here || above.includes(here))) return isDone;
      if (!here) [place, way] = ['', []]; // joining a circle leads to another first page
      if (here !== place) {
        const isAllDone = await this.explore([...way, last], [...above, place]);
        if (!isAllDone) this.tapped.delete(last);
        continue;
      }
      const target = await this.find();
      if (!target || target.isWayOut) {
        if (target) await this.tap(target);
        else if (here) await this.page.goBack();
        await this.settle();
        if (here && !above.length) continue; // there is more on the first page
        return true;
      }
      last = target.key;
      this.tapped.add(last);
      isDone = target.isLast;
      if (target.isAnswer) this.answers.push([...way, last]);
      else await this.tap(target);
    }
  }

  /** Returns the button with this key, or one that has not been tapped, or else one that leads back. */
  private async find(wanted?: string): Promise<Target | undefined> {
    let target: Target | undefined;
    for (let patience = wanted ? 20 : 4; patience > 0; patience--) {
      await this.fillFields();
      const place = await this.place();
      const tapped = [...this.tapped];
      target = await this.page.evaluate(findTarget, { place, wanted, tapped });
      if (target && !target.isWayOut) break;
      await setTimeout(100);
    }
    return target;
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
    const before = await this.countLayers();
    const pause = PAUSES[this.tapped.size % PAUSES.length] ?? 0;
    await page.touchscreen.tap(x, y);
    await setTimeout(pause);
    const isStillThere = await page.evaluate(() => thumb.isStillThere()).catch(() => false);
    if (isStillThere) await page.touchscreen.tap(x, y);
    await setTimeout(LATEST - pause);
    const pressed = await page.evaluate(() => thumb.pressed()).catch(() => []); // a new page may have come
    this.faults.push(...pressed.map((what) => `${key} → ${what}`));
    await this.settle();
    const after = await this.countLayers();
    if (after.some((count, kind) => count - (before[kind] ?? 0) > 1))
      this.faults.push(`${key} opens twice`);
  }

  private place(): Promise<string> {
    return this.page.evaluate(nameOfPlace, LAYERS.join());
  }

  private countLayers(): Promise<number[]> {
    return Promise.all(LAYERS.map((layer) => this.page.locator(layer).count()));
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
  const UNSEEN = 200;
  /** In milliseconds, after the first tap: what acts at once has to wait for so long. */
  const MEANT = 1400;
  const BUTTON = ':is(button, a[href], label, [role=menuitem]):not([aria-disabled=true])';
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
      if (isTooSoon && acts !== 'back') pressed.add(name);
    }
    requestAnimationFrame(() => follow(tap, there, cameAt));
  }

  Object.assign(globalThis, {
    thumb: {
      isStillThere: () =>
        button !== null &&
        !button.matches('[aria-pressed], [data-acts=back], :has(input)') &&
        document.elementFromPoint(x, y)?.closest(BUTTON) === button,
      pressed: () => [...pressed],
    },
  });
}

/** Runs in a page. Returns the title of what lies on top, and how much is open. For a first page it returns nothing. */
function nameOfPlace(layers: string): string {
  const open = [...document.querySelectorAll(layers)];
  const titles = [...document.querySelectorAll('h1, h2')].filter(
    (one) => one.checkVisibility() && !one.closest('[inert], [data-below]'),
  );
  const title = `${titles.at(-1)?.textContent ?? ''} ${open.at(-1)?.role ?? ''}`;
  return open.length ? `${title}, ${open.length}` : '';
}

interface Wish {
  place: string;
  /** The key of the only thing to look for. */
  wanted?: string | undefined;
  tapped: string[];
}

/** Runs in a page. Returns what is wanted, or the first thing that has not been tapped, or else one that leads back. */
function findTarget({ place, wanted, tapped }: Wish): Target | undefined {
  const isOnTop = (one: Element) => one.checkVisibility() && !one.closest('[inert], [data-below]');
  const all = document.querySelectorAll(
    'button, [role=menuitem], input[type=radio], main [class*=anchor]',
  );
  const targets = [...all].filter(isOnTop).flatMap((one) => {
    const isChoice = one.matches('[role=radio], [type=radio]');
    // Another choice would change what comes next.
    if (isChoice && !one.matches('[aria-checked=true], :checked')) return [];
    if (one.matches(':disabled, [aria-disabled=true]')) return [];
    const isHeld = one.matches('[class*=anchor]');
    const words = one.getAttribute('aria-label') ?? one.textContent;
    // Times, addresses and last messages change.
    const name = isChoice ? 'a choice' : words.replace(/\d.*/s, '');
    const state = isHeld ? ', held' : one.matches('[aria-pressed=true]') ? ', pressed' : '';
    const key = `${place.replace(/\d+/g, '')}: ${name}${state}`;
    const order = ['Done', 'Back', 'Close', 'Cancel', 'OK'].indexOf(name); // all others come before
    const isWayOut = order > 0;
    const isAnswer = !isWayOut && one.closest('[role=alertdialog]') !== null;
    const isWanted = wanted ? key === wanted : isWayOut || !tapped.includes(key);
    return isWanted ? [{ one, order, key, isHeld, isAnswer, isWayOut }] : [];
  });
  const isLast = targets.filter(({ isWayOut }) => !isWayOut).length === 1;
  targets.sort((a, b) => a.order - b.order);
  for (const { one, ...target } of targets) {
    one.scrollIntoView({ block: 'nearest', behavior: 'instant' });
    const { left, top, width, height } = one.getBoundingClientRect();
    const [x, y] = [left + width / 2, top + height / 2];
    const hit = document.elementFromPoint(x, y);
    if (hit && (one.contains(hit) || hit.contains(one))) return { ...target, isLast, x, y };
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
