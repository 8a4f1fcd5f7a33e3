// For tests of random solids whose volumes are compared with one another: a test of its own for each seed.
import { expect, test } from 'vitest';
import { kernelLost, replaceKernel } from '../../occt';

/** `fault` says what does not add up in the solids of a seed. `title` has a %i for the seed. */
export function testAddsUp(
  title: string,
  seeds: number[],
  fault: (seed: number) => string | undefined,
): void {
  const check = async (seed: number) => {
    try {
      expect(fault(seed)).toBeUndefined();
    } finally {
      if (kernelLost()) await replaceKernel();
    }
  };
  test.each(seeds)(title, check, 300_000);
}
