import { expect, test } from 'vitest';
import { m4Pt, type Vec3 } from '../../base/vec';
import { explodeMoves } from './explode';
import { calloutsAt, poseAt } from './pose';
import { readStoryboards } from './read';
import type { StagedBody, StoryboardAction } from './types';

const action = (kind: string, start: number, end: number, more = {}) =>
  ({ id: `${kind}${start}`, name: '', kind, bodies: ['a'], start, end, ...more }) as StoryboardAction;
const move = (start: number, more: object) =>
  action('transform', start, start + 1, { t: [0, 0, 0], axis: 'z', angle: 0, pivot: [0, 0, 0], ...more });
const stateAt = (actions: StoryboardAction[], time: number) =>
  poseAt(actions, time, [{ key: 'a', visible: true }]).state.get('a')!;

const shift = move(0, { t: [10, 0, 0] });
const home = action('restore', 1, 2);
const HALF = Math.SQRT1_2;

test.each<[string, StoryboardAction[], number, Vec3]>([
  ['a move eases in', [shift], 0.25, [1 + 1.5625, 0, 0]],
  [
    'a turn after a move goes about the recorded pivot, whichever was added first',
    [move(1, { angle: 90 }), shift],
    2,
    [0, 11, 0],
  ],
  [
    'one action turns first and moves then',
    [move(0, { t: [10, 0, 0], axis: 'y', angle: 90 })],
    1,
    [10, 0, -1],
  ],
  ['an action without length does nothing at its start', [{ ...shift, end: 0 }], 0, [1, 0, 0]],
  ['and all just after it', [{ ...shift, end: 0 }], 0.001, [11, 0, 0]],
  [
    'half way home in place and turn',
    [move(0, { t: [10, 0, 0], angle: 90 }), home],
    1.5,
    [5 + HALF, HALF, 0],
  ],
  ['home by the shorter way', [move(0, { angle: 270 }), home], 1.5, [HALF, -HALF, 0]],
  ['home from half a turn', [move(0, { t: [3, 4, 5], axis: 'y', angle: 180 }), home], 2, [1, 0, 0]],
])('%s', (_, actions, time, expected) => {
  expect(m4Pt(stateAt(actions, time).m, [1, 0, 0])).toEqual(expected.map(v => expect.closeTo(v, 9)));
});

test('hiding begins just after its start; a callout shows at both its ends', () => {
  const actions = [action('visibility', 1, 1.5, { visible: false }), action('callout', 1, 2)];
  expect([1, 1.001, 9].map(t => stateAt(actions, t).visible)).toEqual([true, false, false]);
  expect([0.99, 1, 2, 2.01].map(t => calloutsAt(actions, t).length)).toEqual([0, 1, 1, 0]);
});

test('the camera follows the view action that began last', () => {
  const views = [action('view', 2, 3), action('view', 0, 5)];
  expect([0, 1, 2.5].map(t => poseAt(views, t, []).camAct?.a.id)).toEqual([undefined, 'view0', 'view2']);
});

test('an explosion moves components or bodies away from the centre of what is seen', () => {
  const box = (key: string, x: number, more = {}): StagedBody => ({
    key,
    visible: true,
    box: [
      [x - 1, -2, -2],
      [x + 1, 2, 2],
    ],
    ...more,
  });
  const ways = (bodies: StagedBody[], level: 'comp' | 'body') =>
    explodeMoves(bodies, 0.5, level).map(m => m.t);
  expect(ways([box('a', 0), box('b', 100), box('c', 900, { visible: false })], 'comp')).toEqual([
    [-50, 0, 0],
    [50, 0, 0],
  ]);
  const parts = [box('a', 0, { comp: 'A' }), box('b', 20, { comp: 'A' }), box('c', 100)];
  expect(ways(parts, 'comp').map(t => t[0])).toEqual([-40, 50]);
  expect(ways(parts, 'body').map(t => t[0])).toEqual([-50, -30, 50]);
  expect(ways([box('a', 7)], 'body')[0][2]).toBeCloseTo(0.6);
});

test('damaged actions of a file are dropped and counted', () => {
  const actions = [
    shift,
    { ...shift, t: [1, 'x'] },
    { ...home, end: null },
    { ...home, kind: 'constructor' },
  ];
  expect(readStoryboards([{ id: 's', name: 'S', actions }, null])).toEqual({
    storyboards: [{ id: 's', name: 'S', actions: [shift] }],
    dropped: 4,
  });
  expect(readStoryboards('none').storyboards).toEqual([]);
});
