import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['tools/course/lessons/*.ts'],
    globalSetup: ['tools/guide/build-first.ts'],
    maxWorkers: 2,
    testTimeout: 1_800_000,
    env: { TZ: 'UTC', LANG: 'en_US.UTF-8', LC_ALL: 'en_US.UTF-8' },
  },
});
