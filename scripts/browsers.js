import { execFileSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';

/** The path of this machine's own Chromium, if there is one. */
export function findChromium() {
  return process.env.CHROMIUM || find('chromium', 'chromium-browser', 'google-chrome');
}

/** The path of Debian's Firefox, if there is one. */
export function findFirefox() {
  return find('firefox-esr');
}

/** Installs Chromium where that is possible; elsewhere it says what to do. */
export function needChromium() {
  if (findChromium()) return;
  if (!canInstall()) {
    throw new Error('Install Chromium, or name a browser like it in the variable CHROMIUM.');
  }
  install('chromium');
}

/** Installs Firefox where that is possible. Without it the tests that need it are left out. */
export function wantFirefox() {
  if (findFirefox() || !canInstall()) return;
  try {
    install('firefox-esr');
  } catch (error) {
    console.error(error instanceof Error ? error.message : error);
  }
}

/** @param {string[]} names */
function find(...names) {
  const { PATH = '' } = process.env;
  const places = PATH.split(delimiter).flatMap((folder) => names.map((name) => join(folder, name)));
  return places.find((place) => existsSync(place));
}

function canInstall() {
  return isDebian() && process.getuid?.() === 0;
}

function isDebian() {
  const file = '/etc/os-release';
  return existsSync(file) && /^ID=debian$/m.test(readFileSync(file, 'utf8'));
}

/** @param {string} name */
function install(name) {
  console.log(`Installing ${name} …`);
  const apt = (/** @type {string[]} */ ...words) => {
    execFileSync('apt-get', ['-q', '-y', ...words], {
      stdio: ['ignore', 'ignore', 'inherit'],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    });
  };
  apt('update');
  apt('install', name);
}
