// What is clicked is what changes: ways in which a part comes to its place, times commands that are used on it.
//
//   PICKS=all npm test -- tests/picks               every pair, on three sizes of parts
//   PICKS='joint/Fillet|Hole' npm test -- tests/picks   the pairs whose names fit
//   LATER=1 PICKS=…                                 the part is made larger and moved further afterwards
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Program, startProgram } from '../program';
import { asUser } from '../user';
import { pairs } from './pairs';
import { sheet } from './sheets';
import { post, thingsOf } from './things';
import { type Size, waysOf } from './ways';

let program: Program;
const { run } = asUser(() => program);
const tryPair = pairs(() => program);
beforeAll(async () => {
  program = await startProgram();
  // Picks need no pictures. A page that is seen through is not painted, and panels that are not there are not laid out.
  await run(`__V.animDur = 0; __V.renderer.render = () => {};
    document.head.insertAdjacentHTML('beforeend', '<style>html { opacity: 0 } #panels, #browser { display: none !important }</style>')`);
});
afterAll(() => program?.stop());

const SIZES: Size[] = [
  { w: 44.3, d: 27, h: 13 },
  { w: 9.1, d: 20, h: 6.5 },
  { w: 260, d: 410, h: 130 },
];
const { PICKS = '', LATER } = process.env;
const [whereTo, what] = PICKS === 'all' ? [] : PICKS.split('/');

/** Without a wish each command is tried in one way, and each way comes up. */
const isMeant = ([way, i]: [string, number], [thing, j]: [string, number], ways: number): boolean =>
  PICKS
    ? new RegExp(whereTo ?? '').test(way) && new RegExp(what ?? '').test(thing)
    : (i + 7 * j) % ways === 0;

test.each(PICKS ? SIZES : SIZES.slice(0, 1))('on a block of $w × $d × $h', async size => {
  const wrong: string[] = [];
  const things = Object.entries(thingsOf(size));
  const larger = { ...size, w: 1.3 * size.w, d: 1.2 * size.d };
  const after = thingsOf(larger, size);
  const ways = Object.keys(waysOf(size, size.h));
  for (const [i, way] of ways.entries())
    for (const [j, [name, thing]] of things.entries()) {
      if (!isMeant([way, i], [name, j], ways.length)) continue;
      const { t, wall } = sheet(size);
      const withPost = size.h + post(size).h;
      const tops = { sheet: t, wall, post: withPost, mesh: withPost, hole: size.h };
      const top = thing.part ? tops[thing.part] : size.h;
      const later = (LATER || (!PICKS && j % 4 === 0)) && { size: larger, thing: after[name] };
      const found = await tryPair(waysOf(size, top)[way], thing, size, later || undefined).catch(
        async error => {
          await run('kelderonUI.closeCommand(false)');
          return `it broke off: ${(error as Error).message.slice(0, 300)}`;
        },
      );
      if (found) wrong.push(`${way} / ${name}: ${found}`);
    }
  expect(wrong).toEqual([]);
});
