import { type Browser, firefox } from 'playwright';

/** What Playwright says to the browser. */
interface Session {
  send(command: string, details: object): Promise<object>;
}

/** Playwright sends this command for each new phone. Firefox doesn't know it yet. */
const UNKNOWN = 'emulation.setMediaFeaturesOverride';

/** Starts a Firefox as people have it. Playwright drives it through WebDriver BiDi. */
export async function startFirefox(executablePath: string): Promise<Browser> {
  const browser = await firefox.launch({ channel: 'moz-firefox', executablePath });
  const { _connection: connection } = browser as unknown as {
    _connection: { toImpl(browser: Browser): { _browserSession: Session } };
  };
  const session = connection.toImpl(browser)._browserSession;
  const send = session.send.bind(session);
  session.send = async (command, details) => (command === UNKNOWN ? {} : send(command, details));
  return browser;
}

/** Runs in the page, which then notices what Playwright does as if people did it. */
export function actAsPeople(): void {
  // Playwright changes a field's value behind React's back: this writes as a keyboard does.
  const write = (text: string) => document.execCommand('insertText', false, text);
  Object.defineProperty(window, '__pw_bidiInsertText', { get: () => write, set() {} });
  // Without a screen the album closes at once, while Playwright still chooses in it.
  addEventListener('cancel', (event) => event.stopImmediatePropagation(), { capture: true });
}
