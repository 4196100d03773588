import { setTimeout } from 'node:timers/promises';
import type { Page } from 'playwright';
import { isStill } from './isStill.ts';

/** In milliseconds, between two taps on a button that is still there after the first one. */
const PAUSES = [100, 300, 600, 900];
/** In milliseconds: for so long after a tap another one may come by mistake. */
const LATEST = 1500;
/** In milliseconds: people don't wait any longer for what loads. */
const PATIENCE = 10_000;

/** The microphone in the field for messages. */
const VOICE = 'Record a voice message';
const isVoice = (key: string) => key.includes(`: ${VOICE}`);

/** What can be tapped. */
export interface Target {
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
  /** What else is left to tap there, but for the ways out. */
  others: string[];
}

/** A place, and what is tapped there. */
export interface Step {
  place: string;
  /** Is missing where a way ends. */
  key?: string;
}

export interface Person {
  page: Page;
  /** Leads to where they began. */
  arrive: () => Promise<unknown>;
  /** What they type into the fields with these names. */
  words: Record<string, string>;
  /** Closes their page, and those of their friends. */
  leave: () => Promise<unknown>;
}

/** What a step back closes: pages that lie above others, and what lies above all pages. */
const LAYERS = ['[data-below]', '[role$=dialog]:not([inert]), [role=menu]'];

/** Returns whether nothing lies below this place to which people could go back. */
export const isFirstPage = (place: string) => place.endsWith(', 0');

/** Somebody whose thumb comes down once more after a tap. */
export class QuickThumb {
  private readonly page: Page;
  private taps = 0;

  private constructor(readonly person: Person) {
    this.page = person.page;
  }

  static async of(person: Person): Promise<QuickThumb> {
    const { page } = person;
    page.context().on('page', (other) => void other.close());
    await page.addInitScript(watchThumb);
    await page.evaluate(watchThumb);
    return new QuickThumb(person);
  }

  /** Goes to the last place on this way, and returns false if nothing leads there any more, as to a deleted chat. */
  async follow(way: readonly Step[]): Promise<boolean> {
    if (await this.goOn(way)) return true;
    try {
      await this.person.arrive();
      await this.page.getByRole('button').filter({ visible: true }).first().waitFor();
    } catch {
      return false; // without an account nobody comes there any more
    }
    return this.goOn(way);
  }

  /** Goes to the last place on this way, if they are on it, or come back to it. */
  async goOn(way: readonly Step[]): Promise<boolean> {
    // Some steps are taken twice: a card is chosen with the first tap, and a question may come by itself.
    for (let steps = 2 * way.length + 3; steps > 0; steps--) {
      const here = await this.place();
      const index = way.findLastIndex(({ place }) => place === here);
      if (index === way.length - 1) return true;
      if (index < 0 && isFirstPage(here)) return false;
      const key = way[index]?.key;
      const target = key && (await this.find(here, [], key));
      if (target) await this.tap(target);
      else if (!key) await this.goBack();
      else if ((await this.look()) === here) return false;
    }
    return false;
  }

  /** Returns the button with the wanted key, or one that has not been tapped, or else one that leads back. */
  async find(place: string, tapped: string[], wanted?: string): Promise<Target | undefined> {
    let target: Target | undefined;
    for (let patience = wanted ? 15 : 4; patience > 0; patience--) {
      await this.fillFields(wanted === undefined ? tapped.some(isVoice) : !isVoice(wanted));
      target = await this.page.evaluate(findTarget, { place, wanted, tapped });
      if (target && (wanted || !target.isWayOut)) break;
      await this.page.waitForFunction(() => !document.querySelector('body > div:empty[style]')); // taps are held there
      await setTimeout(100);
    }
    return target;
  }

  /** A field in which there is a microphone stays empty until that was tapped: with a text it is gone. */
  private async fillFields(isVoiceTapped: boolean): Promise<void> {
    const { words } = this.person;
    const fields = this.page.locator('[data-field]');
    for (const name of await this.page.evaluate(markEmptyFields, isVoiceTapped ? '' : VOICE))
      await fields.and(this.page.getByLabel(name)).fill(words[name] ?? 'Ben');
    await this.page.evaluate(takeFirstSteps);
  }

  /** Taps once, and waits for what it opens or closes. */
  async tap(target: Target): Promise<void> {
    await this.move(() => this.touch(target));
  }

  async goBack(): Promise<void> {
    await this.move(() => this.page.goBack());
  }

  private async move(act: () => Promise<unknown>): Promise<void> {
    const before = await this.look();
    await act();
    for (let patience = 20; patience > 0 && (await this.look()) === before; patience--)
      await setTimeout(50);
  }

  private async touch({ x, y, isHeld }: Target): Promise<void> {
    if (isHeld) await this.page.mouse.click(x, y, { button: 'right' });
    else await this.page.touchscreen.tap(x, y);
  }

  /** Returns what a second tap would press that the first one has only just brought there, or what it opens twice. */
  async tapTwice(target: Target): Promise<string[]> {
    if (target.isHeld) {
      await this.tap(target);
      return [];
    }
    const { page } = this;
    const before = await this.countLayers();
    const pause = PAUSES[this.taps++ % PAUSES.length] ?? 0;
    await this.touch(target);
    await setTimeout(pause);
    const isStillThere = await page.evaluate(() => thumb.isStillThere()).catch(() => false);
    if (isStillThere) await this.touch(target);
    await setTimeout(LATEST - pause);
    const pressed = await page.evaluate(() => thumb.pressed()).catch(() => []); // a new page may have come
    await this.settle();
    const after = await this.countLayers();
    const opensTwice = after.some((count, kind) => count - (before[kind] ?? 0) > 1);
    return opensTwice ? [...pressed, 'the same once more'] : pressed;
  }

  /** Returns the title of what lies on top once nothing moves there, and how much is open. */
  async place(): Promise<string> {
    await this.settle();
    const place = await this.look();
    if (!isFirstPage(place)) return place;
    await setTimeout(600); // a question may come by itself
    return this.look();
  }

  look(): Promise<string> {
    return this.page.evaluate(nameOfPlace, LAYERS.join()).catch(() => ''); // a new page may be coming
  }

  private countLayers(): Promise<number[]> {
    return Promise.all(LAYERS.map((layer) => this.page.locator(layer).count()));
  }

  private async settle(): Promise<void> {
    await this.page.waitForLoadState();
    await this.page.waitForFunction(isAtRest, undefined, { timeout: PATIENCE }).catch(() => {});
    await this.page.waitForFunction(isStill);
  }
}

/** Runs in a page. Returns whether nothing says that something loads. */
function isAtRest(): boolean {
  const signs = document.querySelectorAll('[role=progressbar], [role=status] [role=img]');
  return ![...signs].some(
    (sign) =>
      sign.checkVisibility({ visibilityProperty: true }) && !sign.closest('[inert], [data-below]'),
  );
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
  /** A tap there closes a question. */
  const BESIDE = 'div:is([class*=scrim], [class*=viewport])';
  const isPatch = (one: Element) => one.parentElement === document.body && !one.firstChild;
  let [x, y, tappedAt] = [0, 0, 0];
  let button: Element | null = null;
  let pressed = new Map<string, Element>();
  let hasOpened = false;

  addEventListener(
    'click',
    ({ isTrusted, detail, clientX, clientY, target }) => {
      if (!isTrusted || !detail || !(target instanceof Element) || isPatch(target)) return;
      [x, y, tappedAt] = [clientX, clientY, performance.now()];
      button = target.closest(BUTTON);
      pressed = new Map();
      follow(tappedAt, button, tappedAt);
    },
    true,
  );

  function follow(tap: number, before: Element | null, since: number): void {
    const now = performance.now();
    if (tap !== tappedAt || now - tap > 1500) return;
    const all = document.elementsFromPoint(x, y);
    const isHeld = all[0] !== undefined && isPatch(all[0]);
    const top = all.find((one) => !isPatch(one));
    const isBeside = top?.matches(BESIDE) === true;
    const there = (isBeside ? top : top?.closest(BUTTON)) ?? null;
    const cameAt = there === before ? since : now;
    if (there && there !== button && !isHeld && now - tap >= 100) {
      const acts = there.getAttribute('data-acts');
      const isTooSoon = now - cameAt < UNSEEN || ((acts === '' || isBeside) && now - tap < MEANT);
      const name = there.getAttribute('aria-label') ?? there.textContent;
      if (isTooSoon && acts !== 'back') pressed.set(isBeside ? 'beside it' : name, there);
    }
    requestAnimationFrame(() => follow(tap, there, cameAt));
  }

  Object.assign(globalThis, {
    thumb: {
      isStillThere() {
        const isThere =
          button !== null &&
          !button.matches('[aria-pressed], [data-acts=back], :has(input)') &&
          document.elementFromPoint(x, y)?.closest(BUTTON) === button;
        hasOpened = isThere && button?.ariaExpanded === 'true';
        return isThere;
      },
      pressed() {
        const closes = hasOpened && button?.ariaExpanded === 'false';
        // A page that slides away brings its rows under the thumb, and they do nothing any more.
        const names = [...pressed].flatMap(([name, one]) => (one.isConnected ? name : []));
        return closes ? [...names, 'closes what it has opened'] : names;
      },
    },
  });
}

/** Runs in a page. */
function nameOfPlace(layers: string): string {
  const onTop = (within: ParentNode, kind: string) =>
    [...within.querySelectorAll(kind)].filter(
      (one) => one.checkVisibility() && !one.closest('[inert], [data-below]'),
    );
  const above = onTop(document, '[role$=dialog], [role=menu]').at(-1);
  // Where there is no heading, the bar above says what it is, or the first thing that can be tapped.
  const names = ['h1, h2', 'header', 'button'].flatMap((kind) =>
    [above ?? document, document].flatMap((within) => onTop(within, kind)),
  );
  const titles = names.map(({ textContent }) => textContent.replace(/npub.*|\d+/g, '').trim());
  const name = titles.find(Boolean) ?? '';
  return `${name}${above ? ` ${above.role}` : ''}, ${document.querySelectorAll(layers).length}`;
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
  const fields = [...document.querySelectorAll('textarea[aria-label=Message]')];
  const isConversation =
    !place.includes('dialog') && fields.some((one) => !one.closest('[data-below]'));
  // Pages of one kind have the same buttons.
  const page = isConversation ? 'A chat' : place.replace(/( menu)?, \d+$/, '');
  const title = page.replace('Archived chats', 'Chats') + (place.includes(' menu,') ? ' menu' : '');
  const targets = [...all].filter(isOnTop).flatMap((one) => {
    const isChoice = one.matches('[role=radio], [type=radio]');
    // Another choice would change what comes next.
    if (isChoice && !one.matches('[aria-checked=true], :checked')) return [];
    if (one.matches(':disabled, [aria-disabled=true]')) return [];
    if (one.textContent === 'Copied') return []; // soon it is called “Copy key” again
    const isHeld = one.matches('[class*=anchor]');
    const words = one.getAttribute('aria-label') ?? one.textContent;
    const isChat = /^(Chats|Choose a chat)$/.test(title) && one.closest('li');
    const kind = isChoice ? 'a choice' : isChat && 'a chat';
    // Times and addresses change, and so may names: people are their avatar's letter and their name.
    const name = kind || words.replace(/^(\p{L})\1.*/isu, 'somebody').replace(/\d.*/s, '');
    const state = isHeld ? ', held' : one.matches('[aria-pressed=true]') ? ', pressed' : '';
    const isCall = words.endsWith('Ringing…'); // it stands above all pages
    const key = isCall ? 'The bar of a call' : `${title}: ${name}${state}`;
    const order = ['Done', 'Back', 'Close', 'Cancel', 'OK'].indexOf(name); // all others come before
    const isWayOut = order > 0;
    const isAnswer = !isWayOut && one.closest('[role=alertdialog]') !== null;
    const isSame = key === wanted || `${key}, pressed` === wanted;
    const isWanted = wanted ? isSame : isWayOut || !tapped.includes(key);
    return isWanted ? [{ one, order, key, isHeld, isAnswer, isWayOut }] : [];
  });
  const untapped = targets.filter(({ isWayOut }) => !isWayOut).map(({ key }) => key);
  targets.sort((a, b) => a.order - b.order);
  for (const { one, ...target } of targets) {
    one.scrollIntoView({ block: 'nearest', behavior: 'instant' });
    const { left, top, width, height } = one.getBoundingClientRect();
    const [x, y] = [left + width / 2, top + height / 2];
    const hit = document.elementFromPoint(x, y);
    if (hit && (one.contains(hit) || hit.contains(one)))
      return { ...target, others: untapped.filter((key) => key !== target.key), x, y };
  }
  return undefined;
}

/** Runs in a page. Chooses somebody where people are chosen, and sends a text where the user has none: both lead on. */
function takeFirstSteps(): void {
  const findAll = (selector: string) =>
    [...document.querySelectorAll<HTMLElement>(selector)].filter(
      (one) => !one.closest('[inert], [data-below]'),
    );
  const people = findAll('[class*=tappable][aria-pressed]');
  if (people.every(({ ariaPressed }) => ariaPressed === 'false')) people[0]?.click();
  const texts = findAll('main [class*=anchor]');
  const isOwn = (text: Element) => (text.ariaLabel ?? text.textContent).startsWith('You');
  if (!texts.some(isOwn)) findAll('[aria-label=Send]:enabled')[0]?.click();
}

/** Runs in a page. Marks what nobody has filled yet, and returns the names of these fields. */
function markEmptyFields(buttonInside: string): string[] {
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
    if (buttonInside && field.parentElement?.querySelector(`[aria-label="${buttonInside}"]`))
      continue;
    field.setAttribute('data-field', '');
    names.push(name);
  }
  return names;
}
