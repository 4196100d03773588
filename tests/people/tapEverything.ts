import { setTimeout } from 'node:timers/promises';
import { isFirstPage, type Person, QuickThumb, type Step, type Target } from './QuickThumb.ts';

/** How many people look around side by side. */
const PEOPLE = 3;

const endOf = (way: Step[]): Step => way.at(-1) ?? { place: '' };

/**
 * Has people go through all pages and tap each button twice, whoever of them finds it first. `newPerson` brings somebody
 * new to where they begin: what a way leads through may have been deleted by an earlier tap. What is in `tapped` is left
 * out, and what they tap is added there. Returns what a second tap does wrong, and what nobody has found again.
 */
export async function tapEverything(newPerson: () => Promise<Person>, tapped: Set<string>) {
  const faults: string[] = [];
  const lost: string[] = [];
  /** Where something was left to tap, and the ways to there. */
  const places = new Map<string, { way: Step[]; left: string[] }>();
  /** The ways to answers. They may end what else there is to see, so they come last. */
  const answers: Step[][] = [];
  let atWork = PEOPLE;
  /** People come one after the other, and the next one before somebody is missing. */
  let next = arrive();

  /** A busy machine may be too slow for them, so they get a second chance. */
  async function arrive(): Promise<QuickThumb> {
    return QuickThumb.of(await newPerson().catch(newPerson));
  }

  function welcome(): Promise<QuickThumb> {
    const coming = next;
    next = coming.then(arrive);
    return coming;
  }

  async function lookAround(): Promise<void> {
    let thumb = await welcome();
    /** What has led them to their first page. */
    let past = await explore(thumb, []);
    atWork--;
    for (;;) {
      const way = takeWay() ?? answers.shift();
      if (!way && !atWork) return;
      if (!way) {
        await setTimeout(300); // somebody else may find more
        continue;
      }
      atWork++;
      let isThere = await thumb.follow(way);
      if (!isThere) {
        await thumb.person.leave();
        thumb = await welcome();
        past = [];
        isThere = await thumb.follow(way);
      }
      if (isThere) past = await finish(thumb, past, way);
      else giveUp(way);
      atWork--;
    }
  }

  /** Returns a way on which nobody is, and which is wanted. */
  function takeWay(isWanted: (way: Step[]) => boolean = () => true): Step[] | undefined {
    for (const [id, { way, left }] of places) {
      if (!isWanted(way) || left.every((key) => tapped.has(key))) continue;
      places.delete(id);
      return way;
    }
    return undefined;
  }

  /** Goes on at the end of a way. Whoever has a past came to its last first page on another one. */
  async function finish(thumb: QuickThumb, past: Step[], way: Step[]): Promise<Step[]> {
    const first = way.findLastIndex((step) => isFirstPage(step.place));
    const path = past.length && first >= 0 ? [...past, ...way.slice(first)] : way;
    const { place, key } = endOf(way);
    if (!key) return explore(thumb, path.slice(0, -1));
    const answer = await thumb.find(place, [], key);
    if (answer) await tapTwice(thumb, answer);
    else giveUp(way);
    return explore(thumb, path);
  }

  function giveUp(way: Step[]): void {
    const { place, key } = endOf(way);
    lost.push(key ?? place);
  }

  /**
   * Taps all that is left here and on pages behind it, and goes back until a first page. `path` has led here. Returns what
   * has led to the first page.
   */
  async function explore(thumb: QuickThumb, path: Step[]): Promise<Step[]> {
    for (;;) {
      const place = await thumb.place();
      // Behind another first page, as after leaving a circle, the same pages are others.
      const first = path.findLastIndex((step) => isFirstPage(step.place));
      const passed = path.findIndex((step, index) => index >= first && step.place === place);
      const before = passed < 0 ? path : path.slice(0, passed);
      const id = `${endOf(before).key}: ${place}`; // a chat has two kinds of menus
      const target = await thumb.find(place, [...tapped]);
      if ((await thumb.look()) !== place) continue; // something has come late
      if (!target || target.isWayOut) {
        places.delete(id);
        if (isFirstPage(place)) return before;
        // A menu closes with the first tap, and is opened once more for each of the others.
        const onward = takeWay((way) => way.at(-2)?.place === place);
        if (onward && (await thumb.goOn(onward))) {
          path = [...before, ...onward.slice(-2, -1)];
          continue;
        }
        if (onward) answers.push(onward); // somebody else finds it
        if (!target) await thumb.goBack();
        else if (tapped.has(target.key)) await thumb.tap(target);
        else await tapTwice(thumb, target);
        path = [...before, target ? { place, key: target.key } : { place }];
        continue;
      }
      if (tapped.has(target.key)) continue; // somebody else was quicker
      const way = [...before, { place, key: target.key }];
      places.set(id, { way: [...before, { place }], left: target.others });
      if (target.isAnswer) {
        tapped.add(target.key);
        answers.push(way);
      } else {
        await tapTwice(thumb, target);
        path = way;
      }
    }
  }

  async function tapTwice(thumb: QuickThumb, target: Target): Promise<void> {
    tapped.add(target.key);
    for (const what of await thumb.tapTwice(target)) {
      faults.push(`${target.key} → ${what}`);
    }
  }

  await Promise.all(Array.from({ length: PEOPLE }, lookAround));
  await (await next).person.leave();
  return { faults, lost };
}
