import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { chromiumOptions } from './tests/support/chromiumOptions.ts';

const IN_BROWSER = '{src,gallery}/**/*.browser.test.{ts,tsx}';

/** Several browsers at once keep a small machine busy, and a finger or a frame may come late. Nobody looks on there. */
const retry = process.env.CI ? 2 : 0;

export default defineConfig({
  test: {
    projects: [
      {
        extends: './vite.config.ts',
        test: {
          name: 'node',
          retry,
          include: ['{src,dev}/**/*.test.ts', 'tests/*.test.ts'],
          exclude: [IN_BROWSER],
          testTimeout: 30_000,
        },
      },
      {
        extends: './vite.config.ts',
        test: {
          // The same chats, where the operator has opened the circles to the rest of Nostr.
          name: 'extended',
          retry,
          include: ['src/chatcore/chat/**/*.test.ts'],
          // These alone take longer than all the others.
          exclude: ['**/Groups.test.ts'],
          env: { EXTENDED: '1' },
          testTimeout: 30_000,
        },
      },
      {
        extends: './vite.config.ts',
        test: {
          name: 'browser',
          retry,
          include: [IN_BROWSER],
          testTimeout: 30_000,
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
          maxWorkers: 3,
          testTimeout: 120_000,
          hookTimeout: 60_000,
        },
      },
    ],
  },
});
