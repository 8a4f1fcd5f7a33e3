// A script of the assistant in the open design, and the way to take back just that run.
import type { UndoSnapshot } from '../../app/document/state';
import { stillOpen } from '../../app/document/still-open';
import { undoTimeline } from '../../app/document/undo';
import { provided } from '../../app/shell/actions';
import { A } from '../../app/state';
import { apiHooks } from '../hooks';
import { loadPy } from '../python/interpreter';
import { runScript } from '../runner';
import { ANOTHER_DESIGN, type Run } from './conversation';

export async function runInDesign(code: string, stop: AbortSignal): Promise<Run | null> {
  // Python takes seconds to start; until it has, Stop still keeps the script from running.
  const isOpen = stillOpen();
  await loadPy();
  if (stop.aborted) return null;
  if (!isOpen()) throw new Error(ANOTHER_DESIGN);
  provided('closeHome')?.();

  const begun: UndoSnapshot[] = [];
  const noting =
    <T>(work: () => T) =>
    (): T => {
      const before = A.history.at(-1);
      const answer = work();
      if (A.history.at(-1) !== before) begun.push(A.history.at(-1)!);
      return answer;
    };
  const hooks = apiHooks();
  const noted = {
    ...hooks,
    snapshot: noting(hooks.snapshot),
    tentativeStep: noting(hooks.tentativeStep),
    newDoc: noting(hooks.newDoc),
    takesBack: true,
  };
  const bodies = A.result.bodies.length;
  const result = await runScript(A, noted, 'python', code, undefined, stop);
  // A script that came to nothing has left no step.
  const steps = begun.filter(step => A.history.includes(step));
  if (!result.error && A.result.bodies.length > bodies) A.viewer.fit();

  const takeBack = (): boolean => {
    const newest = steps.every((step, i) => A.history.at(i - steps.length) === step);
    // An open sketch or form may stand on what the run made.
    if (!newest || A.mode !== 'model') return false;
    for (const _ of steps) undoTimeline();
    return true;
  };
  // Half a part is of no use to anyone.
  if (stop.aborted && result.error && takeBack())
    return {
      result: { ...result, error: 'Stopped. What it had built was taken back.' },
      takeBack: () => true,
    };
  return { result, takeBack };
}
