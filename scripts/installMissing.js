/** Runs before anything is installed, so it is plain JavaScript without packages. */
import { execSync } from 'node:child_process';
import { copyFileSync, existsSync, readFileSync } from 'node:fs';

const WANTED = 'package-lock.json';
const INSTALLED = 'node_modules/.installed.json';

/** Installs the packages when they have changed since the last time. */
export function installMissing() {
  if (existsSync(INSTALLED) && readFileSync(INSTALLED).equals(readFileSync(WANTED))) return;
  console.log('Installing packages …');
  // `ci` deletes what is there: too slow when only one package is new.
  const command = existsSync(INSTALLED) ? 'install' : 'ci';
  execSync(`npm ${command} --include=dev --no-audit --no-fund --loglevel=error`, {
    stdio: 'inherit',
  });
  copyFileSync(WANTED, INSTALLED);
}
