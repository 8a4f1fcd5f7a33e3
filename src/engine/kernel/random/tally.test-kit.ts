// The entry to the random solids. A new kind is one function, from a seed to what is wrong with the solid that it throws:
//
//   function fault(seed: number, tell: Tell) {
//     const { records, wanted } = randomPlate(dice(seed)); // `wanted` says by arithmetic which points it holds
//     const { bodies, errors } = buildInTime(records);
//     if (errors.plate) return tell('refused', errors.plate);
//     const shapes = bodies.map(body => body.shape);
//     const off = differences(pointsBeside(dice(seed), shapes), wanted, together(shapes.map(depthInShape)), 0);
//     return off.length ? `${off.length} points` : undefined;
//   }
//   test('plates hold what they should', () => tallyOf(seeds(5), fault));
//
// `kinds/` has what is thrown so far; `judges/` tells what lies in solids (`depths`) and whether their walls are even
// (`walls`). `COUNT=500 FIRST=700 npm test -- random-plates` takes 500 seeds, from 700 on.
import { expect, vi } from 'vitest';
import { kernelLost, replaceKernel } from '../occt';

// For runs over thousands of seeds.
vi.setConfig({ testTimeout: 36_000_000 });

/** How a solid came out, or one of its steps, and why. `right` needs no telling where a seed has one result. */
export type Tell = (how: 'right' | 'refused' | 'told' | (string & {}), text?: string) => undefined;

/** What is wrong with the solid of a seed. What follows a line break, such as its records, goes only into the log. */
export type Fault = (
  seed: number,
  tell: Tell,
) => string | undefined | void | Promise<string | undefined | void>;

export type Tally = Record<string, number> & { right: number; refused: number };

/** Fails where a solid is wrong, and tells how many came out how. With `mayCrash` a lost kernel is only counted. */
export async function tallyOf(seeds: readonly number[], fault: Fault, mayCrash = false): Promise<Tally> {
  const tally: Tally = { right: 0, refused: 0 };
  const said: string[] = [];
  const wrong: string[] = [];
  for (const seed of seeds) {
    let isTold = false;
    const tell: Tell = (how, text) => {
      isTold = true;
      tally[how] = (tally[how] ?? 0) + 1;
      if (text) said.push(`${seed} ${how}: ${text}`);
    };
    let found = await attempted(fault, seed, tell);
    if (kernelLost()) {
      await replaceKernel();
      tell('crashed', found);
      found = mayCrash ? undefined : `crashed ${found ?? ''}`;
    }
    if (found) {
      tell('wrong');
      wrong.push(`${seed} ${found}`);
      console.info(wrong.at(-1));
    } else if (!isTold) tell('right');
  }
  console.info(tally, said.join('\n'));
  expect(wrong.map(text => text.split('\n')[0])).toEqual([]);
  return tally;
}

async function attempted(fault: Fault, seed: number, tell: Tell): Promise<string | undefined> {
  try {
    return (await fault(seed, tell)) || undefined;
  } catch (error) {
    // Broken off by a limit, it may be left unsound.
    if (!kernelLost()) await replaceKernel();
    return `threw ${(error as Error).stack ?? error}`;
  }
}
