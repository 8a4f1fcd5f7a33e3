import { defineConfig } from 'vitest/config';

// One file at a time, so that nothing else takes the processor while one measures.
export default defineConfig({
  test: {
    include: ['bench/**/*.bench.ts'],
    globalSetup: ['tests/build-once.ts'],
    fileParallelism: false,
    testTimeout: 600_000,
    hookTimeout: 600_000,
    disableConsoleIntercept: true,
  },
});
