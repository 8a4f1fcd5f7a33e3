// The post-processor: the toolpaths of a setup as one program for one control.
import type { Vec3 } from '../../../base/vec';
import { isAxial, taps } from '../cycles';
import { latheOrigin, wcsOrigin } from '../records';
import { BEAM_TOOLS, heldTo, toolOf } from '../tools';
import type { CamOperation, CamSetup, CamTool, MachiningContext, Toolpath } from '../types';
import { dialectOf } from './dialects';
import { axialMoves, latheMoves, latheToolChange, leaveLathe, retreatFromHole, stockTransfer } from './lathe';
import { beamMoves, cannedCycle, plainMoves, rotaryMoves, tiltedMoves } from './milling';
import { postPrint } from './printer';
import { probingMoves } from './probing';
import { Program, type Step } from './program';
import { comment, finite } from './words';

export interface PostOptions {
  post?: string;
  units?: string;
  /** Of a printer, in place of the machine's. */
  bed?: number[];
}

export function postProcess(
  setup: CamSetup,
  ops: CamOperation[],
  { stock, tools }: Pick<MachiningContext, 'stock' | 'tools'>,
  options: PostOptions = {},
): string {
  const live = ops.filter(op => !op.suppressed && op.toolpath?.moves.length);
  const prints = live.filter(op => op.toolpath!.print);
  if (prints.length && prints.length < live.length)
    throw new Error(
      'A 3D print and cutting operations cannot go in one program. Post the print on its own (suppress the others, or put it in its own setup).',
    );
  if (prints.length > 1) throw new Error('Post one print at a time.');
  if (prints.length) return postPrint(setup, prints[0], options.bed);

  // An operation that is posted alone keeps the origin of its setup.
  const turned = latheOrigin([...live, ...setup.ops]);
  const p = new Program(
    setup,
    stock,
    turned ?? wcsOrigin(setup, stock),
    dialectOf(options.post),
    options.units === 'in',
  );
  header(p, new Set(ops.flatMap(op => tools.filter(({ id }) => id === op.tool))));
  // A plain control with one tool is touched off with it. With more, each needs its length.
  const lengths =
    p.dialect.id === 'generic' ? new Set(live.map(op => toolOf(op, tools))).size > 1 : !!p.dialect.iso;
  for (const op of live)
    try {
      operation(p, stepOf(setup, op, tools), lengths, turned);
      if (turned && !op.toolpath!.lathe) retreatFromHole(p);
      p.wasAt(op.toolpath!);
    } catch (error) {
      throw new Error(`${op.name}: ${(error as Error).message}`);
    }
  footer(p);
  return p.text;
}

const whole = (value: unknown, what: string) => Math.abs(Math.round(finite(value, what)));

function stepOf({ machine }: CamSetup, op: CamOperation, tools: CamTool[]): Step {
  const tool = toolOf(op, tools)!;
  return {
    op,
    tool,
    path: op.toolpath!,
    n: whole(tool.n, 'The tool number'),
    ...heldTo(finite(machine?.rpm || 0, "The machine's top speed"), {
      rpm: finite(op.rpm || tool.rpm, 'The spindle speed'),
      feed: finite(op.feed || tool.feed, 'The feed'),
      plunge: finite(op.plunge || tool.plunge, 'The plunge feed'),
    }),
  };
}

function header(p: Program, tools: Set<CamTool>): void {
  const { setup, dialect } = p;
  const number = whole(setup.program.number || 1001, 'The program number');
  const name = comment((setup.program.name || setup.name).toUpperCase());
  if (dialect.tape) p.write('%');
  p.write(dialect.oWord ? `O${number} ${name}` : `(PROGRAM ${number}) ${name}`);
  p.write(comment(`Kelderon post: ${dialect.name} - ${new Date().toISOString().slice(0, 10)}`));
  if (setup.program.comment) p.write(comment(setup.program.comment));
  for (const { n, dia, desc } of tools) p.write(comment(`T${n} D=${dia} ${desc}`));
  p.write(p.inches ? 'G20' : 'G21', ...(dialect.iso ? ['G90 G94 G17 G40 G49 G80', 'G54'] : ['G90 G94 G17']));
}

function operation(p: Program, step: Step, lengths: boolean, turned?: Vec3): void {
  const { op, path } = step;
  p.write('', comment(op.name));
  p.lastFeed = '';
  if (path.lathe?.transfer) {
    stockTransfer(p);
    return;
  }
  if (p.tool && p.rotary !== !!path.rotary) changeZero(p, path);
  p.rotary = !!path.rotary;
  const drilledAsTurned = isAxial(path, turned);
  if (path.lathe || drilledAsTurned) latheToolChange(p, step);
  else millToolChange(p, step, lengths);
  if (path.lathe) latheMoves(p, step);
  else if (drilledAsTurned) axialMoves(p, step);
  else if (path.probe) probingMoves(p, step);
  else if (path.beam) beamMoves(p, step);
  else if (path.cycle && (p.dialect.iso || taps(path.cycleMode))) cannedCycle(p, step);
  else if (path.rotary) rotaryMoves(p, step);
  else if (path.multiAxis) tiltedMoves(p, step);
  else plainMoves(p, step);
}

/** Away from the part, with spindle and coolant off. */
function withdraw(p: Program): void {
  const turned = p.retreat.length > 0;
  leaveLathe(p);
  p.stop();
  if (!turned) p.rise();
}

/** Rotary moves count from another Z and another A than all others, so the machine waits to be set anew. */
function changeZero(p: Program, { rotary }: Toolpath): void {
  withdraw(p);
  p.write(
    !rotary
      ? 'M0 (SET Z0 BACK TO THE WORK ORIGIN AND A0 TO THE TOP SIDE UP, THEN PRESS CYCLE START)'
      : 'M0 (SET Z0 ON THE ROTARY AXIS AND A0 TO THE +Y SIDE UP, THEN PRESS CYCLE START)',
  );
  p.clearance = rotary?.safe ?? p.overStock;
}

function millToolChange(p: Program, { op, tool, path, n, rpm }: Step, lengths: boolean): void {
  const { iso } = p.dialect;
  const change = p.tool !== tool;
  const low = change && p.standsLow(tool);
  if (change && p.tool) withdraw(p);
  if (p.lathePlane && iso) p.write(p.linuxcnc ? 'G8 G17' : 'G17');
  p.lathePlane = false;
  if (change) {
    p.write(...(iso ? [`T${n} M6`] : ['M5', `T${n}`]));
    if (p.tool && !iso) p.write('M0');
    if (tool.type === 'probe') p.write('M5', '(TOUCH PROBE - SPINDLE STAYS OFF)');
  }
  if (tool.type !== 'probe' && !BEAM_TOOLS.includes(tool.type)) {
    if (!(rpm > 0)) throw new Error('The spindle speed has to be more than 0');
    if (rpm !== p.rpm) p.write(`S${rpm} M3`);
    p.rpm = rpm;
  }
  if (change && lengths) p.write(`G43 H${n}`);
  p.tool = tool;
  p.cool(op);
  // The first move goes along all three axes at once, which would lead through the side of the stock.
  if (low && !path.beam) p.rise(path.rotary?.safe);
}

function footer(p: Program): void {
  p.write('');
  withdraw(p);
  if (p.dialect.iso) p.write('G28 G91 Z0', 'G90');
  p.write('M30');
  if (p.dialect.tape) p.write('%');
}
