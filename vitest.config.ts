import { defineConfig } from 'vitest/config';

// Reached only by a test that hangs, however busy the machine is.
const testTimeout = 1_200_000;
const common = { environment: 'node', testTimeout, hookTimeout: testTimeout } as const;

export default defineConfig({
  test: {
    reporters: ['default', './tools/count-reporter.js'],
    env: { TZ: 'UTC', LANG: 'en_US.UTF-8', LC_ALL: 'en_US.UTF-8' },
    projects: [
      { test: { ...common, name: 'units', include: ['{src,host,contract,tools}/**/*.test.ts'] } },
      {
        // Whole-program tests: each file starts the built program without a window.
        test: {
          ...common,
          name: 'program',
          include: ['tests/**/*.test.ts'],
          globalSetup: 'tests/build-once.ts',
          maxWorkers: 5,
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
