import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';

/** Debian's names. */
const SMALL = 'chromium-headless-shell';
const FIREFOX = 'firefox-esr';
const ADVICE = 'Install Chromium, or name a browser like it in the variable CHROMIUM.';

/** The path of a Chromium as people have it, if there is one. */
export function findChromium() {
  return process.env.CHROMIUM || find('chromium', 'chromium-browser', 'google-chrome');
}

/** The path of a Chromium for many phones: one without windows around its pages, if there is one, does a third less work. */
export function findSmallChromium() {
  return process.env.CHROMIUM || find(SMALL) || findChromium();
}

/** The path of Debian's Firefox, if there is one. */
export function findFirefox() {
  return find(FIREFOX);
}

/** Installs the browser for measurements where that is possible; elsewhere it says what to do. */
export function needChromium() {
  if (!findChromium()) install('chromium');
  if (!findChromium()) throw new Error(ADVICE);
}

/** Installs the browsers for tests where that is possible. Without Firefox the tests that need it are left out. */
export function needTestBrowsers() {
  needChromium();
  if (!process.env.CHROMIUM && !find(SMALL)) install(SMALL);
  if (!findFirefox()) install(FIREFOX);
}

/** @param {string[]} names */
function find(...names) {
  const { PATH = '' } = process.env;
  const places = PATH.split(delimiter).flatMap((folder) => names.map((name) => join(folder, name)));
  return places.find((place) => existsSync(place));
}

function isDebian() {
  const file = '/etc/os-release';
  return existsSync(file) && /^ID=debian$/m.test(readFileSync(file, 'utf8'));
}

/**
 * Does nothing where it can't. What goes wrong is printed.
 * @param {string[]} names
 */
function install(...names) {
  if (!isDebian() || process.getuid?.() !== 0) return;
  console.log(`Installing ${names.join(' and ')} …`);
  for (const words of [['update'], ['install', ...names]]) {
    spawnSync('apt-get', ['-q', '-y', ...words], {
      stdio: ['ignore', 'ignore', 'inherit'],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    });
  }
}
