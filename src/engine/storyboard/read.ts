// Storyboards as they come from a design file: what cannot be played is dropped and counted.
import { having, isNumber, isPoint, isRecord, isText, maybe, oneOf } from '../../base/checks';
import { Sieve } from '../../base/sieve';
import { isFingerprint } from '../kernel/picks/noted/check';
import type { Storyboard, StoryboardAction } from './types';

type Loose = Record<string, unknown>;

const point = isPoint(3);
const isTimed = having({ id: isText, start: isNumber, end: isNumber, bodies: Array.isArray });
const WHOLE = new Map([
  ['transform', having({ t: point, pivot: point, angle: isNumber, middle: maybe(point) })],
  ['view', having({ pos: point, target: point, up: maybe(point) })],
  ['callout', having({ at: point, seat: maybe(isFingerprint) })],
  ['visibility', having({ visible: oneOf(true, false) })],
  ['restore', isRecord],
]);

function filled(found: Loose): StoryboardAction {
  const blank = found.kind === 'transform' ? { t: [0, 0, 0], pivot: [0, 0, 0], axis: 'z', angle: 0 } : {};
  return { name: '', bodies: [], ...blank, ...found } as unknown as StoryboardAction;
}

const isPlayable = (action: StoryboardAction) => isTimed(action) && !!WHOLE.get(action.kind)?.(action);

export function readStoryboards(list: unknown): { storyboards: Storyboard[]; dropped: number } {
  const sieve = new Sieve();
  const records = (found: unknown) => sieve.keep(found as Loose[], isRecord);
  const storyboards = records(list).map((board, i) => ({
    ...board,
    id: String(board.id ?? `sb${i}`),
    name: String(board.name ?? ''),
    actions: sieve.keep(records(board.actions).map(filled), isPlayable),
  }));
  return { storyboards, dropped: sieve.dropped };
}
