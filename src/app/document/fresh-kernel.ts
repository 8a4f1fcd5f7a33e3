// After a Stop, or a crash of the kernel: the work is kept, the feature at fault is marked, and the
// design is built again in a fresh kernel.
import { markStopped, workInHand } from '../../engine/kernel';
import { giveUpKernel, onKernelCrash, replaceKernel } from '../../engine/kernel/occt';
import type { FeatureRecord } from '../../engine/kernel/types';
import { report } from '../../ui/errlog';
import { toast } from '../../ui/messages';
import { A } from '../state';
import { isRebuilding, rebuild, resetRebuild } from './rebuild';
import { autosaveTick } from './design-file/recovery';
import { noResult } from './state';

/** A feature that has had less time than this is one of many, and not what hangs. */
const GUILTY_MS = 2000;

/** Whoever has work under way ends it here, with the sentence that says why. */
export const whenStopped: ((why: string) => void)[] = [];

let replacing: Promise<void> | null = null;
/** Crashes since the last rebuild that got through. */
const crashedOn = new Set<string | undefined>();

/** Resolves when no kernel is being replaced. */
export async function kernelSettled(): Promise<void> {
  while (replacing) await replacing;
}

const nameOf = (f: FeatureRecord): string => f.name ?? f.type;

/** The host has ended what the page was doing. */
export function stopped({ reason, brokenOff }: { reason: string; brokenOff: boolean }): void {
  let why = reason;
  if (brokenOff) {
    const work = workInHand();
    if (work && work.ms >= GUILTY_MS) {
      markStopped(work.f);
      why += `: ${nameOf(work.f)} took too long, and is marked as failed`;
    } else if (isRebuilding() && !A._scripting) why += `. ${rollBack(work?.f)}`;
    startAfresh();
  }
  for (const end of whenStopped) end(why);
  toast(why, 'err');
}

/** The way out where no one feature is at fault: less of the timeline is built. */
function rollBack(before: FeatureRecord | undefined): string {
  const at = A.features.findIndex(f => f.id === before?.id);
  A.marker = at >= 0 ? at : Math.max(0, (A.marker ?? A.features.length) - 1);
  return 'The timeline is rolled back; drag its marker forward to go on';
}

onKernelCrash(() => {
  const f = workInHand()?.f;
  report('kernel', `The geometry kernel crashed${f ? ` on ${nameOf(f)}` : ''}, and was replaced`);
  // Marking the feature has not helped, or there is none to mark.
  if (isRebuilding() && crashedOn.has(f?.id)) toast(`The design cannot be built. ${rollBack(f)}`, 'err');
  crashedOn.add(f?.id);
  startAfresh();
});

function startAfresh(): void {
  giveUpKernel();
  const own: Promise<void> = replace()
    .catch(error => {
      report('kernel', error);
      toast(
        'The geometry kernel could not be started again — save your design, then restart Kelderon',
        'err',
      );
    })
    .finally(() => {
      if (replacing !== own) return;
      replacing = null;
      crashedOn.clear();
    });
  replacing = own;
}

async function replace(): Promise<void> {
  await null; // a call that has crashed is still on its way out
  // What lies under the pointer is found by the kernel.
  const page = globalThis.document?.body.style;
  page?.setProperty('pointer-events', 'none');
  try {
    await autosaveTick();
    await replaceKernel();
  } finally {
    page?.removeProperty('pointer-events');
  }
  resetRebuild();
  Object.assign(A, { result: noResult(), flatResult: null, selection: [], hover: null, _importing: false });
  rebuild();
}
