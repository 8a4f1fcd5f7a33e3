// Storyboards as they come from a design file: what cannot be played is dropped and counted.
import { isRecord } from '../../base/checks';
import type { Storyboard, StoryboardAction } from './types';

type Loose = Record<string, unknown>;

const records = (list: unknown): Loose[] => (Array.isArray(list) ? list.filter(isRecord) : []);
const isPoint = (p: unknown) => Array.isArray(p) && p.length === 3 && p.every(Number.isFinite);

const WHOLE = new Map<unknown, (action: Loose) => boolean>([
  ['transform', a => isPoint(a.t) && isPoint(a.pivot) && Number.isFinite(a.angle)],
  ['view', a => isPoint(a.pos) && isPoint(a.target) && (!a.up || isPoint(a.up))],
  ['callout', a => isPoint(a.at)],
  ['visibility', a => typeof a.visible === 'boolean'],
  ['restore', () => true],
]);

function readAction(found: Loose): StoryboardAction[] {
  const blank = found.kind === 'transform' ? { t: [0, 0, 0], pivot: [0, 0, 0], axis: 'z', angle: 0 } : {};
  const action: Loose = { name: '', bodies: [], ...blank, ...found };
  const timed = typeof action.id === 'string' && [action.start, action.end].every(Number.isFinite);
  return timed && Array.isArray(action.bodies) && WHOLE.get(action.kind)?.(action)
    ? [action as unknown as StoryboardAction]
    : [];
}

export function readStoryboards(list: unknown): { storyboards: Storyboard[]; dropped: number } {
  let dropped = Array.isArray(list) ? list.length - records(list).length : 0;
  const storyboards = records(list).map((board, i) => {
    const actions = records(board.actions).flatMap(readAction);
    dropped += records(board.actions).length - actions.length;
    return { ...board, id: String(board.id ?? `sb${i}`), name: String(board.name ?? ''), actions };
  });
  return { storyboards, dropped };
}
