// The autorouter from its dialog and from scripts. The board changes only once the router has finished.
import { check, info, length, plain } from '../../app/commands/kit/rows';
import { command } from '../../app/commands/table';
import { orSay } from '../../app/document/say';
import { listInWords } from '../../base/words';
import { runJob } from '../../app/jobs';
import { A } from '../../app/state';
import { partsOutside } from '../../engine/elec/drc';
import { ripup } from '../../engine/elec/edit/board';
import { ratsnest } from '../../engine/elec/ratsnest';
import {
  type AutorouteOptions,
  type AutorouteResult,
  autoroute,
  routingOf,
  usualPitch,
  VIA_COST,
} from '../../engine/elec/router/autoroute.job';
import { syncBoard } from '../../engine/elec/sync';
import { toast } from '../../ui/messages';
import { elecRefresh, ui } from './edits';

/**
 * Syncs the board with the schematic before the input is made, so the router sees the parts and
 * nets of the present circuit. With `keep` false it gets a shallow copy without traces and vias,
 * and the real board holds on to its copper until `lay` runs.
 */
function task(options: AutorouteOptions, keep: boolean) {
  const { sch, brd } = A.elec;
  syncBoard(sch, brd);
  return routingOf(keep ? brd : { ...brd, traces: [], vias: [] }, options);
}

/**
 * Puts the router's traces and vias on the board. `ripup` has to come before the two `concat`
 * lines, or it would take the new copper away with the old.
 */
function lay({ added }: AutorouteResult, keep: boolean): void {
  const { brd } = A.elec;
  if (!keep) ripup(brd);
  brd.traces = brd.traces.concat(added.traces);
  brd.vias = brd.vias.concat(added.vias);
}

/**
 * A count and not a flag: if two runs overlap, the end of the first lowers 2 to 1 and `isRouting`
 * stays true.
 */
let routing = 0;
export const isRouting = (): boolean => routing > 0;

async function routeBeside(options: AutorouteOptions, keep: boolean): Promise<void> {
  const begun = performance.now();
  const input = task(options, keep);
  // Leaves `layers` out, because switching a layer on or off during the run does not make the
  // result stale. The first snapshot is taken after `task`, so its sync does not count as a
  // change.
  const state = () => JSON.stringify({ ...A.elec.brd, layers: null });
  const before = state();
  routing++;
  // `finally` lowers the count after a failure too. Without a result the board stays as it was.
  const result = await runJob(autoroute, input, { label: 'Routing the board' }).finally(() => routing--);
  if (!result) return;
  // The result fits only the board that was handed to the router, so any difference in the text of
  // the board throws it away.
  if (state() !== before) throw new Error('The board was changed while the autorouter worked. Run it again');
  ui.letGo();
  // With `keep` on and 0 connections routed the board is left alone. With `keep` off the edit runs
  // even then, since the old traces still have to go.
  if (result.routed || !keep) ui.edit(() => lay(result, keep));
  const { routed, failed, total } = result;
  const seconds = ((performance.now() - begun) / 1000).toFixed(1);
  const left = failed ? ` — ${failed} left (${remedy()})` : '';
  toast(`Autorouter: ${routed} of ${total} connections routed in ${seconds} s${left}`);
}

/**
 * Parts outside the outline are named before any general advice. One such part R1 gives "R1 is not
 * on the board: move it inside its outline first"; two or more take "are" and "them".
 */
function remedy(): string {
  const outside = partsOutside(A.elec.brd).map(({ ref }) => ref);
  if (!outside.length) return 'try a finer grid, move parts or route them by hand';
  const [are, them] = outside.length > 1 ? ['are', 'them'] : ['is', 'it'];
  return `${listInWords(outside)} ${are} not on the board: move ${them} inside its outline first`;
}

export const autorouter = command<Required<AutorouteOptions> & { keep: boolean }>({
  defaults: () => ({
    pitch: usualPitch(ui.brd),
    width: ui.brd.rules.traceWidth,
    viaCost: VIA_COST,
    keep: true,
  }),
  fields: () => [
    { ...length('pitch', 'Routing Grid', 0.127), otherwise: 0 },
    { ...length('width', 'Trace Width', 0.05), otherwise: 0 },
    { ...plain('viaCost', 'Via Cost', 1), otherwise: 0 },
    check('keep', 'Keep existing traces'),
    info(
      'Routes every airwire on Top and Bottom, shortest first, keeping the clearance from the Design Rules. A finer grid finds more routes but takes longer.',
    ),
  ],
  build: () => null,
  onOk({ values: { pitch, width, viaCost, keep } }) {
    // An empty or zero grid arrives as 0 and becomes 0.635, while an empty via cost stays 0. The
    // promise is not awaited, so the dialog's handler returns while the routing goes on.
    void orSay(routeBeside({ pitch: pitch || 0.635, width, viaCost }, keep));
  },
});

/**
 * Routes within the call itself, so nothing can change the board between `task` and `lay`, and no
 * snapshot is compared. `lay` runs outside `ui.edit` here, which is why `elecRefresh` follows. The
 * `traces` and `vias` returned count the whole board, kept ones included.
 */
export function routeForScript(options: AutorouteOptions, keep: boolean) {
  const result = autoroute(task(options, keep));
  ui.letGo();
  lay(result, keep);
  elecRefresh();
  const { brd } = A.elec;
  const { routed, failed, total } = result;
  return {
    routed,
    failed,
    total,
    traces: brd.traces.length,
    vias: brd.vias.length,
    unrouted: ratsnest(brd).unrouted,
  };
}
