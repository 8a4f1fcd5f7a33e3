// Generating, posting and the setup sheet.
import { modelSettled } from '../../app/document/background';
import { exportFile } from '../../app/document/write';
import { safeName, withEnding } from '../../base/file-names';
import { someInWords } from '../../base/words';
import { isTurning } from '../../engine/cam/kinds';
import { postProcess } from '../../engine/cam/post';
import { dialectOf } from '../../engine/cam/post/dialects';
import { overBed } from '../../engine/cam/post/printer';
import { setupSheet } from '../../engine/cam/setup-sheet';
import { speedsFor, toolOf } from '../../engine/cam/tools';
import type { CamOperation, CamSetup } from '../../engine/cam/types';
import { toast } from '../../ui/messages';
import { redraw } from './changes';
import { camCtx, generated, invalidate } from './generation';
import { camTools } from './library';
import { checkParts, sayTooSmall, watchStock } from './parts';
import { camSetup, opsInScope } from './state';

/** Null, with a message, when there is none. */
export function neededSetup(): CamSetup | null {
  // Callers still get the null and have to stop by themselves; the message is all that happens
  // here.
  if (!camSetup()) toast('No setup');
  return camSetup();
}

/**
 * Suppressed operations are passed over, even if they still hold a toolpath with a warning.
 */
export function sayWarnings(ops: CamOperation[]): void {
  for (const { name, toolpath, suppressed } of ops)
    if (toolpath?.warning && !suppressed) toast(`${name}: ${toolpath.warning}`, 'err');
}

/**
 * `start` is a reading of `performance.now()`, not a date. Without `only`, the message and the
 * errors cover the whole setup.
 */
export function sayGenerated(setup: CamSetup, start: number, only?: CamOperation | null): void {
  const ops = only ? [only] : setup.ops;
  redraw();
  toast(
    `Generated ${only?.name ?? `${setup.ops.length} operations`} in ${Math.round(performance.now() - start)} ms`,
  );
  for (const { name, error, suppressed } of ops) if (error && !suppressed) toast(`${name}: ${error}`, 'err');
  sayWarnings(ops);
}

/** Throws where nothing is left to machine. */
async function sayParts(setup: CamSetup): Promise<void> {
  // The checks below wait for the model to settle, so that they do not judge one that is still
  // being worked out.
  await modelSettled();
  checkParts(setup);
  watchStock(setup);
  sayTooSmall(setup);
}

/**
 * A null setup ends quietly, since `neededSetup` has already told the user. Without `only`, every
 * operation of the setup is generated.
 */
export async function generateAll(setup: CamSetup | null, only?: CamOperation | null): Promise<void> {
  if (!setup) return;
  await sayParts(setup);
  // The clock starts after the wait for the model, so the time shown is that of generating alone.
  const start = performance.now();
  const ops = only ? [only] : setup.ops;
  // Posting and the setup sheet call `generated` without this step; only an explicit command to
  // generate invalidates first.
  invalidate(ops);
  if (await generated(setup, ops)) sayGenerated(setup, start, only);
}

/** The program differs from what the dialogs say where the machine was chosen first. */
function sayHeld({ machine }: CamSetup, ops: CamOperation[]): void {
  // Lathe, beam and print toolpaths are left out, as is any machine without a speed limit. With a
  // limit of 8000, an operation at 12000 is named and one at exactly 8000 is not.
  const held = ops.filter(op => {
    const { toolpath } = op;
    if (!machine?.rpm || !toolpath || toolpath.lathe || toolpath.beam || toolpath.print) return false;
    return speedsFor(op, toolOf(op, camTools())).rpm > machine.rpm;
  });
  if (held.length)
    toast(
      `${machine!.name} turns at ${machine!.rpm} rpm at most: in the program, the speed and the feed of ${someInWords(held.map(({ name }) => name))} are lowered to that`,
    );
}

/**
 * A `scope` of `op` narrows the program; any other value takes the wider set from `opsInScope`.
 */
export interface PostRequest {
  post: string;
  scope: string;
  number: number;
  name: string;
  units: string;
  path?: string | null;
}

/** Written for a printer, whatever control is chosen. */
export const printsOnly = (scope: string): boolean => {
  const ops = opsInScope(scope !== 'op');
  // `every` is true for an empty list, so the length is tested too; otherwise an empty scope would
  // count as a print.
  return ops.length > 0 && ops.every(({ type }) => type === 'additive');
};

/** Answers the path that was written. */
export async function postCurrent({
  post,
  scope,
  number,
  name,
  units,
  path,
}: PostRequest): Promise<string | null> {
  // Without a setup the steps below do nothing harmful until the null is returned, before anything
  // is generated or written.
  const setup = neededSetup();
  // Printers list no others.
  const extension = printsOnly(scope) ? 'gcode' : dialectOf(post).extension;
  const ops = opsInScope(scope !== 'op');
  // The origin of a setup that turns comes from its turning operations.
  const turning = opsInScope(true).filter(op => isTurning(op.type) && !ops.includes(op));
  // This may throw, which ends posting before a file is touched.
  if (setup) await sayParts(setup);
  // The turning operations outside the scope are generated as well, because the origin depends on
  // them, but they are not handed to the post.
  if (!setup || !(await generated(setup, [...ops, ...turning]))) return null;
  redraw();
  const failed = ops.filter(op => op.error);
  // Some failures are tolerated: the rest is written and the failed ones are named afterwards.
  // Only when all of them failed is there nothing to write.
  if (failed.length && failed.length === ops.length)
    throw new Error(`Nothing was written, since no operation can run. ${failed[0].name}: ${failed[0].error}`);
  // Set before `postProcess`, which is given this setup. An empty, zero or unreadable number
  // becomes 1001.
  setup.program = { ...setup.program, number: Number(number) || 1001, name: name || '' };
  const text = postProcess(setup, ops, camCtx(setup), { post, units });
  // Each run of other characters turns into one underscore: `Top side #2` gives `Top_side_2`.
  const file = withEnding((name || setup.name).replace(/[^\w.-]+/g, '_'), extension);
  // The set keeps the ending of the chosen control first and drops its repetition, so `nc` gives
  // nc, tap, gcode, ngc.
  const written = await exportFile({
    name: file,
    data: text,
    kind: 'NC program',
    endings: [...new Set([extension, 'nc', 'tap', 'gcode', 'ngc'])],
    path,
    said: to => `Posted ${ops.length - failed.length} operation(s): ${to}`,
  });
  // No file was written, so the messages about its content are skipped.
  if (!written) return null;
  for (const op of failed) toast(`${op.name} is not in the program: ${op.error}`, 'err');
  sayWarnings(ops);
  sayHeld(setup, ops);
  // Only the first such message is shown, even if several operations have one.
  const tooLarge = ops.map(op => overBed(setup, op)).find(Boolean);
  if (tooLarge) toast(tooLarge, 'err');
  return written;
}

/**
 * The sheet covers the wide scope, whatever is selected, and needs the toolpaths generated first.
 */
export async function saveSetupSheet(): Promise<void> {
  const setup = neededSetup();
  const ops = opsInScope(true);
  if (setup) await sayParts(setup);
  if (!setup || !(await generated(setup, ops))) return;
  const name = `${safeName(setup.name)}-setup-sheet.html`;
  await exportFile({ name, data: setupSheet(setup, ops, camCtx(setup)), said: 'Setup sheet saved' });
}
