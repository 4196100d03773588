/** `npm test`: format, lint, layers, types, then the tests of all kinds. Ends with "N passed, N failed". */
import { execSync } from 'node:child_process';
import { needTestBrowsers } from './browsers.js';
import { installMissing } from './installMissing.js';

const count = { passed: 0, failed: 0 };
/** @type {string[]} the tests that failed first, and passed when they were tried again */
const unsteady = [];
/** @type {string[]} the tests that don't run here, each with the reason */
const leftOut = [];
try {
  installMissing();
  needTestBrowsers();
  run(process.env.CI ? 'npx biome ci' : 'npx biome check --write');
  run('npx tsc -b');
  await runTests(process.argv.slice(2));
} catch (error) {
  count.failed++;
  console.error(error instanceof Error ? error.message : error);
}
for (const test of leftOut) console.log(`Left out: ${test}`);
for (const name of unsteady) console.log(`Passed only when tried again: ${name}`);
console.log(`\n${count.passed} passed, ${count.failed} failed`);
process.exit(count.failed ? 1 : 0);

/** @param {string} command */
function run(command) {
  execSync(command, { stdio: 'inherit' });
}

/** @param {string[]} names which files to run; none means all */
async function runTests(names) {
  const { startVitest } = await import('vitest/node');
  const vitest = await startVitest('test', names, { run: true, watch: false });
  for (const module of vitest.state.getTestModules()) {
    for (const group of [module, ...module.children.allSuites()]) {
      count.failed += group.errors().length;
    }
    for (const test of module.children.allTests()) {
      const result = test.result();
      if (result.state === 'passed') count.passed++;
      else if (result.state !== 'skipped') count.failed++;
      else if (result.note) leftOut.push(`${test.fullName}. ${result.note}`);
      if (test.diagnostic()?.flaky) unsteady.push(`${module.relativeModuleId} > ${test.fullName}`);
    }
  }
  count.failed += vitest.state.getUnhandledErrors().length;
  await vitest.close();
  if (!count.passed && !count.failed) throw new Error('No test has run');
}
