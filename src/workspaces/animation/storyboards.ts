// Every change to storyboards and their actions, each one step to undo.
import { freeName } from '../../base/names';
import { drawBrowser } from '../../app/document/hooks';
import { documentSteps } from '../../app/document/steps';
import { markChanged } from '../../app/document/title';
import { A } from '../../app/state';
import { hook } from '../../base/hook';
import { type ExplodeLevel, explodeMoves } from '../../engine/storyboard/explode';
import type { Storyboard, StoryboardAction, TransformAction } from '../../engine/storyboard/types';
import { followStoryboards } from './follow';
import { animSeek } from './player';
import { stagedBodies } from './stage';
import { animBoard } from './state';

export const drawBar = hook((): void => undefined);

export function showStoryboard(time = A.anim.time): void {
  if (A.workspace !== 'animation') return void (A.anim.time = time);
  drawBar();
  animSeek(time);
  drawBrowser();
}

const { steps, change: changeBoards } = documentSteps(
  {
    take: () => JSON.stringify({ ...A.anim, playing: false }),
    restore: text => void (A.anim = JSON.parse(text)),
    limit: 100,
  },
  () => {
    followStoryboards();
    showStoryboard();
  },
);
export const storyboardSteps = steps;

const change = (edit: () => void, time = A.anim.time): void =>
  changeBoards(() => {
    edit();
    A.anim.time = time;
  });

function append(name?: string | null): Storyboard {
  const board = { id: A.nid('sb'), name: name || freeName('Storyboard', A.anim.storyboards), actions: [] };
  A.anim.storyboards.push(board);
  A.anim.sel = board.id;
  return board;
}

/** The workspace always has one to show. */
export function needStoryboard(): void {
  if (!A.anim.storyboards.length) {
    append();
    markChanged();
  }
  A.anim.sel = (animBoard() ?? A.anim.storyboards[0]).id;
}

export function newStoryboard(name?: string | null): Storyboard {
  change(() => append(name), 0);
  return animBoard()!;
}

export function selectStoryboard({ id }: Storyboard): void {
  A.anim.sel = id;
  showStoryboard(0);
}

export const renameStoryboard = (board: Storyboard, name: string): void => change(() => (board.name = name));

export const deleteStoryboard = (board: Storyboard): void =>
  change(() => {
    A.anim.storyboards = A.anim.storyboards.filter(other => other !== board);
    needStoryboard();
  }, 0);

/** An action with the id of a stored one takes its place. The playhead goes to the end, where the next one follows. */
export function putActions(actions: StoryboardAction[], time = actions.at(-1)?.end): void {
  const board = animBoard();
  if (!board || !actions.length) return;
  change(() => {
    for (const action of actions) {
      const at = board.actions.findIndex(({ id }) => id === action.id);
      board.actions[at < 0 ? board.actions.length : at] = action;
    }
  }, time);
}

export function deleteAction(action: StoryboardAction): void {
  const board = animBoard();
  if (board) change(() => (board.actions = board.actions.filter(({ id }) => id !== action.id)));
}

/** What every new action begins with. */
export const timed = (name: string, bodies: string[], duration: number, start = A.anim.time) => ({
  id: A.nid('aa'),
  name,
  bodies,
  start,
  end: start + duration,
});

export const explodeActions = (
  scale: number,
  level: ExplodeLevel,
  duration: number,
  start?: number,
): TransformAction[] =>
  explodeMoves(stagedBodies(), scale, level).map(({ bodies, t, pivot }) => ({
    ...timed('Explode', bodies, duration, start),
    ...{ kind: 'transform', t, axis: 'z', angle: 0, pivot },
  }));

/** Of all bodies when none is named. */
export const restoreAction = (keys: string[], duration: number, start?: number): StoryboardAction => ({
  ...timed('Restore Home', keys.length ? keys : stagedBodies().map(body => body.key), duration, start),
  kind: 'restore',
});
