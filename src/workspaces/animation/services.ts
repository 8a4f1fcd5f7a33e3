// What scripts do with storyboards.
import { exportFile } from '../../app/document/write';
import { scriptChanges } from '../../app/script-services';
import { A } from '../../app/state';
import { showWorkspace } from '../../app/workspace/switch';
import { extensionOf, safeName } from '../../base/file-names';
import type { Vec3 } from '../../base/vec';
import type { ExplodeLevel } from '../../engine/storyboard/explode';
import { animDuration } from '../../engine/storyboard/pose';
import { readStoryboards } from '../../engine/storyboard/read';
import type { Storyboard, StoryboardAction, WorldAxis } from '../../engine/storyboard/types';
import { toast } from '../../ui/messages';
import { animPlay, animSeek } from './player';
import { recordStoryboard } from './publish';
import { animCenter } from './stage';
import { animBoard } from './state';
import { explodeActions, newStoryboard, putActions, restoreAction, timed } from './storyboards';

/**
 * The type is taken from the object below, so a method added there is known to scripts without a
 * second declaration.
 */
declare module '../../app/script-services' {
  interface ScriptServices {
    anim: typeof anim;
  }
}

interface Timing {
  start?: number | null;
  duration?: number;
}

/**
 * Switches only when another workspace is shown, and looks for the storyboard after that. Callers
 * can rely on getting one, as its absence throws.
 */
function enter(): Storyboard {
  if (A.workspace !== 'animation') showWorkspace('animation');
  const board = animBoard();
  if (!board) throw new Error('No storyboard');
  return board;
}

/**
 * Only null and undefined mean the playhead; a start of 0 is kept.
 */
const startOf = ({ start }: Timing) => start ?? A.anim.time;

/** What the design file would not take back is refused here. */
function add<T extends StoryboardAction>(make: () => T[]): T[] {
  // The actions are made twice. This first set is a trial that is thrown away, so bad values are
  // refused before the workspace changes or anything is added. The second set is made after
  // entering, because the playhead may then stand elsewhere. So make must have no effects of its
  // own.
  if (readStoryboards([{ actions: make() }]).dropped)
    throw new Error('An action needs numbers for its times and points');
  scriptChanges();
  enter();
  // They begin where the playhead of the workspace stands.
  const actions = make();
  putActions(actions);
  return actions;
}

export const anim = {
  storyboard(name?: string | null) {
    scriptChanges();
    enter();
    const board = newStoryboard(name);
    return { id: board.id, name: board.name };
  },
  // The pivot is the centre of the given bodies, so a turn goes about their own middle. Without
  // options it lasts one second and does not turn.
  transform(
    keys: string[],
    t: Vec3,
    options: Timing & { name?: string; axis?: WorldAxis; angle?: number } = {},
  ) {
    const { name, axis = 'z', angle = 0, duration = 1 } = options;
    const [{ id, start, end }] = add(() => [
      {
        ...timed(name || 'Transform', keys, duration, startOf(options)),
        ...{ kind: 'transform', t, axis, angle, pivot: animCenter(keys) },
      },
    ]);
    return { id, start, end };
  },
  explode(scale: number, options: Timing & { level?: ExplodeLevel } = {}) {
    // Anything but 'body' counts as 'comp', including a misspelt level.
    const level = options.level === 'body' ? 'body' : 'comp';
    return add(() => {
      const actions = explodeActions(scale, level, options.duration ?? 1.5, startOf(options));
      // Thrown already in the trial run of add, so a failed explosion leaves the workspace as it
      // was.
      if (!actions.length) throw new Error('Nothing to explode');
      return actions;
    }).map(({ id, bodies, start, end }) => ({ id, bodies, start, end }));
  },
  callout(key: string, at: Vec3, text: string, options: Timing = {}) {
    const action = () => timed(`Callout: ${text}`, [key], options.duration ?? 2, startOf(options));
    // The text is turned into a string, so a script may pass a number.
    return { id: add(() => [{ ...action(), kind: 'callout', at, text: String(text) }])[0].id };
  },
  restore(keys: string[], options: Timing = {}) {
    return { id: add(() => [restoreAction(keys, options.duration ?? 1, startOf(options))])[0].id };
  },
  seek(time: number) {
    enter();
    animSeek(time);
    // Gives the time really reached, as animSeek keeps it within the storyboard: 99 on one of 5 s
    // returns 5.
    return A.anim.time;
  },
  play() {
    const board = enter();
    animSeek(0);
    // Not waited for. The script gets the length in seconds at once and can wait that long itself.
    void animPlay();
    return animDuration(board);
  },
  // Only reads: it does not switch the workspace, and without a storyboard it gives back no list.
  // The body keys are copied, so a script that changes its rows leaves the storyboard alone.
  actions() {
    const board = animBoard();
    const row = ({ id, kind, name, bodies, start, end }: StoryboardAction) => ({
      id,
      kind,
      name,
      bodies: [...bodies],
      start,
      end,
    });
    return (
      board && { storyboard: board.name, duration: animDuration(board), actions: board.actions.map(row) }
    );
  },
  async publish(path?: string | null, { fps }: { fps?: number } = {}) {
    // The name is taken before the recording, which lasts as long as the storyboard plays.
    const { name } = enter();
    const { video, whole, hasEnd } = await recordStoryboard(fps);
    // A script cannot see that somebody stopped it half-way.
    if (!whole) throw new Error('The recording was stopped: there is no video');
    // A film that played through can still lack its last part, so this is checked apart from
    // whole.
    if (!hasEnd) throw new Error('The computer was too busy to record the end: there is no video');
    const file = { name: `${safeName(name || 'Storyboard')}.webm`, data: video, kind: 'WebM video' };
    // Just a warning: the data is WebM under whatever name, and the file is written to the given
    // path all the same.
    if (path && extensionOf(path) !== 'webm')
      toast(`${path} holds a WebM video, whatever its ending says`, 'err');
    return { path: await exportFile({ ...file, path }), bytes: video.length };
  },
};
