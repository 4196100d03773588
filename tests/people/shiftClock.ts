import type { BrowserContext, Route } from 'playwright';

/** Moves a phone's clock by so many hours, also in its workers: every script begins by moving it. */
export async function shiftClock(phone: BrowserContext, hours: number): Promise<void> {
  const shift = `
    if (!globalThis.RightDate) {
      globalThis.RightDate = Date;
      globalThis.Date = class extends RightDate {
        constructor(...values) { super(...(values.length ? values : [Date.now()])); }
        static now() { return RightDate.now() + ${hours * 3_600_000}; }
      };
    }
  `;
  const begin = async (route: Route) => {
    const response = await route.fetch();
    await route.fulfill({ response, body: shift + (await response.text()) });
  };
  // A phone that is closed meanwhile needs no script.
  await phone.route('**/*.js', (route) => begin(route).catch(() => {}));
}
