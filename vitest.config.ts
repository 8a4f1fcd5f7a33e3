import { defineConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';

// Reached only by a test that hangs, however busy the machine is.
const testTimeout = 1_200_000;
const common = { environment: 'node', testTimeout, hookTimeout: testTimeout } as const;

/** The longest would else come last and keep everybody waiting: a new clone only knows how big the files are. */
class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const isLong = ({ moduleId }: TestSpecification) => moduleId.includes('/tests/every-command/');
    const sorted = await super.sort(files);
    return [...sorted.filter(isLong), ...sorted.filter(file => !isLong(file))];
  }
}

export default defineConfig({
  test: {
    sequence: { sequencer: LongestFirst },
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
