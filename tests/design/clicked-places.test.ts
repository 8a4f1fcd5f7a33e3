// What dialogs take for a point, an axis or a middle: the pointer clicks on faces all over, in several views, and
// geometry says what was meant.
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Program, startProgram } from '../program';
import { asUser } from '../user';

/**
 * Still unset when the helpers below are made, which is why asUser gets a function that reads it
 * later and not the value itself.
 */
let program: Program;
const { run, script, command, look, clickAt, type, ok, press, said } = asUser(() => program);
beforeAll(async () => {
  program = await startProgram();
  await run('__V.animDur = 0; __V.renderer.render = () => {}'); // picks need no pictures
});
// If startProgram throws, there is nothing to stop, and without the question mark a second error
// from here would join the one that matters.
afterAll(() => program?.stop());

type Point = [number, number, number];
interface Taken {
  body: string;
  point: Point;
  normal: Point;
}

/**
 * Puts a whole new design in place without going through the editors. An open command is dropped
 * first, and driven joints and hidden bodies are cleared, since both would outlive the exchange of
 * the features. Any build error ends the test here, before clicks land on a model that lacks a
 * part.
 */
async function show(features: object[]) {
  await run(
    `kelderonUI.closeCommand(false); A.features = ${JSON.stringify(features)}; A.drive = {}; A.hidden.bodies.clear(); __knRebuild()`,
  );
  expect(await run('A.result.errors')).toEqual({});
}

/** Clicks each point of a face that is seen, with the field empty before; what it takes there. */
async function taken(key: string, points: number[][]): Promise<Taken[]> {
  // A point survives only if the canvas is the topmost element at its pixel, with no dialog over
  // it, and if the face hit there lies within 0.1 of it. Points behind other faces are dropped, so
  // the result can be shorter than the input, and callers must make sure that enough was clicked.
  const places: [number, number][] = await run(`${JSON.stringify(points)}.flatMap(p => {
    const [x, y] = __V.toScreen(p);
    const hit = document.elementFromPoint(x, y) === __V.renderer.domElement && __V.pick(x, y, { faces: true });
    return hit && Math.hypot(...hit.point.toArray().map((v, i) => v - p[i])) < 0.1 ? [[x, y]] : [];
  })`);
  const all: Taken[] = [];
  for (const [x, y] of places) {
    // Emptied and made active before each click. Otherwise the second click could take the first
    // pick back, add to it, or go to the next field, and index 0 would no longer be the answer to
    // this click.
    await run(
      `A.cmd.values.${key} = []; A.cmd.activeField = A.cmd.fields.find(field => field.key === '${key}')`,
    );
    await program.page.mouse.click(x, y);
    all.push(await run(`A.cmd.values.${key}[0]`));
  }
  return all;
}

/**
 * Points on a level circle. The shift of 0.37 of a step keeps them off the axes and diagonals,
 * where an edge or a seam may lie: with 8 points the first stands at 16.65 degrees and the rest
 * follow every 45.
 */
const ring = ([x, y, z]: number[], r: number, count: number) =>
  Array.from({ length: count }, (_, i) => {
    const angle = (2 * Math.PI * (i + 0.37)) / count;
    return [x + r * Math.cos(angle), y + r * Math.sin(angle), z];
  });
const box = (id: string, [w, d, h]: number[], at: number[]) => ({ id, type: 'box', w, d, h, at });
const post = (id: string, radius: number, height: number, at: number[], op = 'new') =>
  ({ id, type: 'cylinder', radius, height, at, op }); // biome-ignore format: short
const hole = (id: string, at: number[], diameter: number, more: object = { through: true }) =>
  ({ id, type: 'hole', points: [at], diameter, ...more }); // biome-ignore format: short
const part = (id: string) => ({ id, type: 'component', name: id });

/**
 * Each has a positive third number, so the upward faces that most of the points lie on are turned
 * to the viewer.
 */
const VIEWS = [[0.2, -0.5, 1], [1, -1.2, 0.9], [-1, -0.6, 1.6]]; // biome-ignore format: a list

test('a click on a face is measured on that face, whatever lies hidden beside it', async () => {
  // The plate is 5 thick and the bosses add 3.5, which gives the two heights 5 and 8.5. At 5 the
  // rings run just outside the boss radius of 4.2, at 8.5 just inside it, so every click is near
  // an edge of the other face.
  const bosses = [[-20, -9], [17.3, 6.4]]; // biome-ignore format: a list
  await show([
    box('plate', [62, 38, 5], [0, 0, 0]),
    ...bosses.map(([x, y], i) => post(`boss${i}`, 4.2, 3.5, [x, y, 5], 'join')),
  ]);
  await command('measure');
  const heights = new Set<string>();
  let clicks = 0;
  for (const view of VIEWS) {
    await look(view);
    for (const z of [5, 8.5])
      for (const r of z > 5 ? [1.3, 3.8] : [5, 6.2]) {
        const all = await taken('picks', bosses.flatMap(([x, y]) => ring([x, y, z], r, 6))); // biome-ignore format: short
        clicks += all.length;
        // The text pairs the height clicked with the height taken, so a failure shows which face
        // was mistaken for which. Three decimals absorb rounding.
        for (const { point } of all) heights.add(`${z} as ${point[2].toFixed(3)}`);
      }
  }
  // Of 144 points some are hidden in each view. The lower limit on the clicks keeps the test from
  // passing with hardly anything measured.
  expect([[...heights], clicks > 60]).toEqual([['5 as 5.000', '8.5 as 8.500'], true]);
}, 120_000);

// Each stands on its own axis. What a field takes there: the body, and the point and the way of the seat.
const HOLES: [string, string, number[][], string][] = [
  ['a lower hole under a wider one', 'low', [...ring([-15, 6, 7.2], 3.2, 8), ...ring([-15, 6, 3], 3.2, 8)], '-15,6,8 up'],
  ['the wider one over it', 'top', [...ring([-15, 6, 13], 4.4, 8), ...ring([-15, 6, 9], 4.4, 8)], '-15,6,14 up'],
  ['a through hole', 'low', [...ring([24, -13, 7], 2.7, 8), ...ring([24, -13, 2], 2.7, 8)], '24,-13,8 up'],
  ['a countersunk hole', 'low', [...ring([24, 0, 7.2], 3.8, 8), ...ring([24, 0, 3], 2.2, 8)], '24,0,8 up'],
  ['the upper part of a blind hole', 'low', ring([22, 13, 7.4], 2.4, 8), '22,13,8 up'],
  ['a hole across a round post', 'post', [17.5, 19].flatMap(z => [-8.5, -7].map(y => [60 - Math.sqrt(2.3 ** 2 - (z - 17.7) ** 2), y, z])), '60,0,17.7 front'],
  ['the slotted end of a pin', 'fork', ring([80, -15, 20], 5.4, 12).filter(([, y]) => Math.abs(y + 15) > 3.4), '80,-15,20 up'],
  ['the side of a pin', 'pin', ring([80, 15, 19], 2.9, 8), '80,15,22 up'],
]; // biome-ignore format: a table

test.each([
  ['joint', 'c1', VIEWS],
  ['measure', 'picks', VIEWS.slice(0, 1)],
  ['align', 'from', VIEWS.slice(0, 1)],
])(
  'a click into a hole means its axis, on the part that was clicked: %s',
  async (id, key, views) => {
    // Drilled from the top at z 8, this one is 4.4 wide below and 9.2 at the mouth, so its rings
    // differ: radius 3.8 at z 7.2 lies on the cone, 2.2 at z 3 on the wall.
    const csink = { through: true, csink: { d: 9.2, angle: 90 } };
    // Two holes share the axis at x -15, y 6: radius 3.2 in the plate, which ends at z 8, and
    // radius 4.4 in the block above it, which ends at 14. The clicked part alone decides between
    // the seats. The hole through the post starts on its side at y -9.3, yet its seat is expected
    // on the middle axis at y 0.
    await show([
    ...[part('low'), box('a', [60, 40, 8], [0, 0, 0]), hole('a1', [-15, 6, 8], 6.4), hole('a2', [24, -13, 8], 5.4)],
    ...[hole('a3', [24, 0, 8], 4.4, csink), hole('a4', [22, 13, 8], 4.8, { depth: 5.3 })],
    ...[part('top'), box('b', [36, 26, 6], [-9, 3, 8]), post('b1', 4.4, 9, [-15, 6, 8], 'cut')],
    ...[part('post'), post('c', 9.3, 30, [60, 0, 0]), hole('c1', [60, -9.3, 17.7], 4.6)],
    ...[part('pin'), post('d', 2.9, 22, [80, 15, 0])],
    ...[part('fork'), post('e', 6, 20, [80, -15, 0]), { ...box('e1', [20, 2.9, 8], [80, -15, 12]), op: 'cut' }],
  ]); // biome-ignore format: a line a part
    await command(id);
    await program.page.waitForSelector(`#dialog [data-key=${key}]`);
    // Whoever measures a pin or moves it may mean any place of its side.
    const asked = HOLES.filter(([name]) => id === 'joint' || !name.includes('pin'));
    // For each row of the table, the different seats that were taken, over all the views. One
    // wrong click adds a second key and so fails the row.
    const found = new Map(asked.map(([name]) => [name, new Map<string, number>()]));
    const comps: Record<string, string> = await run(
      'Object.fromEntries(A.result.bodies.map(b => [b.key, b.comp]))',
    );
    for (const view of views) {
      await look(view);
      for (const [name, , points] of asked)
        for (const { body, point, normal } of await taken(key, points)) {
          // Within about 2.6 degrees of straight up or of the front a normal becomes a word. Any
          // other is written out in numbers, which match no row and show in the failure what came
          // instead.
          const way = normal[2] > 0.999 ? 'up' : normal[1] < -0.999 ? 'front' : normal.join();
          const seat = `${comps[body]}: ${point.map(v => +v.toFixed(3) + 0)} ${way}`;
          found.get(name)!.set(seat, (found.get(name)!.get(seat) ?? 0) + 1);
        }
    }
    // Exactly one seat may remain. A row of which no point was seen has no keys and fails too, so
    // nothing passes unclicked.
    for (const [name, comp, , seat] of asked)
      expect([name, ...found.get(name)!.keys()]).toEqual([name, `${comp}: ${seat}`]);
  },
  120_000,
);

test('a joint on a narrow bar takes the hole that is clicked beside, and its corner where that is nearer', async () => {
  await run('kelderonUI.closeCommand(false)');
  await script(`kn.newDocument(); kn.component('Bar');
    const bar = kn.sketch('XY').slot(-6, 0, 61, 0, 10);
    for (const x of [0, 27.5]) bar.circle(x, 0, 2.5);
    kn.extrude(bar, 3);
    kn.component('Tab'); kn.box(30, 10, 3, { x: 15, y: 30 }); kn.cylinder(2.5, 3, { x: 6, y: 30, op: 'cut' })`);
  await look([0.3, -0.6, 1]);
  await command('joint');
  await program.page.waitForSelector('#dialog [data-key=c1]');
  // Equal places fall together in the set, so a list of one means that all the clicks that were
  // seen agree.
  const places = async (points: number[][]) => [
    ...new Set((await taken('c1', points)).map(({ point }) => point.map(v => +v.toFixed(3) + 0).join())),
  ];
  // A ring of 3.4 runs 0.9 outside the rim of radius 2.5 and, at its widest, 1.6 from the long
  // edge of a bar 10 wide. The hole is the nearer of the two all the way round.
  for (const [x, y] of [[0, 0], [27.5, 0], [6, 30]]) // biome-ignore format: holes
    expect(await places(ring([x, y, 3], 3.4, 16))).toEqual([`${x},${y},3`]);
  // The tab spans x 0 to 30 and y 25 to 35, so this click is 0.42 from a corner and almost 5 from
  // the rim of the hole.
  expect(await places([[0.3, 25.3, 3]])).toEqual(['0,25,3']);
});

test('a part is moved by the hole whose rim is clicked, and by a corner beside it where that is nearer', async () => {
  await run('kelderonUI.closeCommand(false)');
  await show([
    ...[part('A'), box('a', [80, 60, 10], [0, 0, 0]), hole('h', [36, 26, 10], 6)],
    ...[part('B'), post('b', 3, 12, [400, 0, 0])],
  ]);
  await look([0.2, -0.5, 1]);
  await command('move');
  // The ring lies 0.05 outside the rim of radius 3. The ninth click is 0.28 from the corner at 40,
  // 30 and about 2.4 from the rim, so there the corner wins.
  const clicks = [...ring([36, 26, 10], 3.05, 8), [39.8, 29.8, 10]];
  const places = (await taken('from', clicks)).map(({ point }) => point.map(v => +v.toFixed(3)).join());
  // The list has a fixed length, so each of the nine points must also have been visible.
  expect(places).toEqual([...Array(8).fill('36,26,10'), '40,30,10']);
});

/** The middle of the box around a body. */
const middleOf = (body: number) =>
  run(
    `(({ min, max }) => min.map((v, i) => +((v + max[i]) / 2).toFixed(3) + 0))(__K.bodyInfo(A.result.bodies[${body}]))`,
  );

test('holes do not shift the middle of a plate', async () => {
  await show([
    ...[part('A'), box('a', [62, 38, 9], [0, 0, 0]), hole('h', [-21, 9, 9], 11.4)],
    ...[part('B'), post('b', 3.1, 12, [60, 0, 0])],
  ]);
  await look([0.2, -0.5, 1]);
  await command('joint');
  await program.page.waitForSelector('#dialog [data-key=c1]');
  // Beside the middle on purpose: the field has to find the middle of the top by itself, although
  // the hole at x -21 takes material from one side.
  await clickAt([0.4, -0.3, 9]);
  await clickAt([60.2, 0.1, 12]);
  await ok();
  // The plate ends at 9 and the post is 12 tall, so its middle is at 9 + 6. toEqual tells -0 from
  // 0, hence the added zero in middleOf.
  expect(await middleOf(1)).toEqual([0, 0, 15]);
  // The plate gets wider and moves by 7.3. The post must follow, which it does only if the joint
  // keeps the middle of the face and not the coordinates of the click.
  await run(
    `A.features.find(f => f.id === 'a').w = 70.6; A.features.find(f => f.id === 'a').at = [7.3, 0, 0]; __knRebuild()`,
  );
  expect(await middleOf(1)).toEqual([7.3, 0, 15]);
  await run('A.hidden.bodies.add(A.result.bodies[1].key); __knRebuild()');
  await command('dovetail');
  await clickAt([20, 9, 9]);
  await clickAt([20, -19, 9]);
  await ok();
  const sides = await run(
    `[...new Set(__V.bodies[0].edges.flatMap(({ pts: [a, b] }) => a.z === 4 && b.z === 4 && a.y === b.y ? a.y.toFixed(3) : []))]`,
  );
  // Among the edges level at z 4, those that run along x lie equally far on both sides of y 0, so
  // the hole at y 9 has not drawn the dovetail towards it.
  expect(sides.sort()).toEqual(['-7.887', '7.887']);
});

test('parts joined as they stand turn about a point that is picked later, up to their limit', async () => {
  await show([
    ...[part('Base'), box('a', [60, 40, 8], [0, 0, 0]), hole('a1', [18.3, 7.7, 8], 6.2)],
    ...[part('Lever'), box('b', [50, 12, 5], [34, 7.7, 8]), hole('b1', [18.3, 7.7, 13], 6.4)],
  ]);
  const places = () => Promise.all([middleOf(0), middleOf(1)]);
  const before = await places();
  const { keyboard } = program.page;
  await look([0.3, -0.7, 1]);
  await clickAt([-20, -10, 8]);
  await keyboard.down('Shift');
  await clickAt([45, 9, 13]);
  await keyboard.up('Shift');
  await command('asbuilt');
  await said('As-built joint added');
  // Six features come from show, so the joint made from the two selected parts is the seventh, at
  // index 6.
  await program.page.click('.chip[data-index="6"]', { count: 2 });
  await program.page.select('#dialog [data-key=jtype] select', 'revolute');
  await clickAt([-13, 3, 8]);
  await clickAt([21.2, 9.4, 12]);
  await press('Motion');
  await program.page.click('#dialog [data-key=limA] input');
  await type('amax', '52.3');
  await ok();
  const { origin1, origin2 } = await run('A.features[6]');
  // The second click went into the wall of the lever's hole at z 12, yet both origins lie on its
  // axis at the top, z 13. The parts are where they were, since choosing the point must not move
  // what is joined as it stands.
  expect([await places(), origin1, origin2]).toEqual([before, [18.3, 7.7, 13], [18.3, 7.7, 13]]);

  await command('drive');
  await program.page.focus('#dialog .slider');
  await keyboard.press('End');
  expect(await run('Object.values(A.drive)')).toEqual([{ angle: 52.3, dist: 0 }]);
  // These begin the first row of a turn about z: the cosine of 52.3 degrees is 0.6115 and its sine
  // 0.7912. End takes the slider to the limit, so no other angle may appear.
  expect(await run(`__V.bodies[1].away.slice(0, 2).map(v => +v.toFixed(4))`)).toEqual([0.6115, -0.7912]);
  await press('OK');
});

test('a sketch is seen and clicked on the driven part that it lies on', async () => {
  const hinge = { origin1: [0, 20, 10], origin2: [0, 20, 10], n1: [1, 0, 0], align: false };
  await show([
    ...[part('Base'), box('a', [40, 40, 10], [0, 0, 0]), part('Lid'), box('b', [40, 40, 5], [0, 0, 10])],
    { id: 'j', type: 'joint', kind: 'revolute', comp1: 'Base', comp2: 'Lid', ...hinge },
    {
      ...{ id: 's', type: 'sketch', entities: [{ id: 'c', t: 'circle', c: [5.5, -7.3], r: 3 }] },
      plane: { o: [0, 0, 15], x: [1, 0, 0], n: [0, 0, 1], face: { p: [1, 2, 15] } },
    },
  ]);
  // At -90 degrees y becomes 20 + (z - 10) and z becomes 10 - (y - 20). The point of the circle at
  // 8.5, -7.3, 15 is therefore seen at 8.5, 25, 37.3, which is where the click below goes. The
  // face of the lid now looks along +y, and so the view is taken from that side.
  await run('A.drive = { j: { angle: -90, dist: 0 } }; __knRebuild()');
  await look([0.2, 1, 0.4]);
  await command('joint');
  await program.page.select('#dialog [data-key=jtype] select', 'path');
  await program.page.click('#dialog [data-key=path] .pick button');
  // Turned about the edge at y = 20, z = 10.
  await clickAt([8.5, 25, 37.3]);
  expect(await run('A.cmd.values.path')).toMatchObject([{ kind: 'curve', sketch: 's', entity: 'c' }]);
  await press('Cancel');
});

test('what a component held goes to the design when its chip is deleted, and the user is told', async () => {
  await show([
    ...[part('Base'), box('a', [60, 40, 8], [0, 0, 0]), part('Jaw'), box('b', [20, 12, 5], [0, 0, 8])],
    { id: 'on', type: 'activate', comp: 'Jaw' },
    box('c', [9, 9, 9], [0, 0, 13]),
    {
      ...{ id: 'j', type: 'joint', name: 'Hinge', comp1: 'Base', comp2: 'Jaw' },
      ...{ origin1: [0, 0, 8], origin2: [0, 0, 8] },
    },
  ]);
  // A body without a component is given as null, so that the lists below can name it.
  const comps = () => run('A.result.bodies.map(({ comp }) => comp ?? null)');
  await program.page.click('.chip[data-index="2"]', { button: 'right' });
  await program.page.locator('.menu ::-p-text(Delete)').click();
  await said('Jaw is deleted. Its 2 bodies belong to the design itself now');
  await said('Hinge: Second component is missing');
  expect(await comps()).toEqual(['Base', null, null]);
  // No click comes between, so the key acts on what the deletion left selected: both loose bodies
  // go, and Base stays.
  await program.page.keyboard.press('Delete');
  expect(await comps()).toEqual(['Base']);
  await program.page.keyboard.down('Control');
  for (const _ of ['the bodies', 'Jaw']) await program.page.keyboard.press('z');
  await program.page.keyboard.up('Control');
  // The first undo restores the two bodies, the second the component, and both must belong to it
  // again, also the one made while Jaw was active.
  expect(await comps()).toEqual(['Base', 'Jaw', 'Jaw']);
});
