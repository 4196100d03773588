import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { chromiumOptions } from './tests/support/chromiumOptions.ts';

const IN_BROWSER = '{src,gallery}/**/*.browser.test.{ts,tsx}';

/** Several browsers at once keep a small machine busy, and a finger or a frame may come late. Nobody looks on there. */
const retry = process.env.CI ? 2 : 0;
/** What is there at once on a machine with nothing else to do may take seconds here. */
const patience = { retry, testTimeout: 30_000, expect: { poll: { timeout: 10_000 } } };

export default defineConfig({
  test: {
    projects: [
      {
        extends: './vite.config.ts',
        test: {
          name: 'node',
          ...patience,
          include: ['{src,dev}/**/*.test.ts', 'tests/*.test.ts'],
          exclude: [IN_BROWSER],
        },
      },
      {
        extends: './vite.config.ts',
        test: {
          // The same chats, where the operator has opened the circles to the rest of Nostr.
          name: 'extended',
          ...patience,
          include: ['src/chatcore/chat/**/*.test.ts'],
          // These alone take longer than all the others.
          exclude: ['**/Groups.test.ts'],
          env: { EXTENDED: '1' },
        },
      },
      {
        extends: './vite.config.ts',
        test: {
          name: 'browser',
          ...patience,
          include: [IN_BROWSER],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: chromiumOptions }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      {
        test: {
          name: 'people',
          retry,
          include: ['tests/people/**/*.test.ts'],
          globalSetup: 'tests/people/world.ts',
          // After all others: each of them has several phones, and people don't share theirs with a test suite.
          sequence: { groupOrder: 1 },
          maxWorkers: 4,
          testTimeout: 120_000,
          hookTimeout: 60_000,
        },
      },
    ],
  },
});
