// The rows of the lathe's operation dialogs.
import { check, choice, group, info, length, plain } from '../../app/commands/kit/rows';
import { suitableTool, takeTool } from '../../engine/cam/fresh';
import { BLADES, isTurning } from '../../engine/cam/kinds';
import { toolOf } from '../../engine/cam/tools';
import { TOOL_TYPES } from '../../engine/cam/tool-kinds';
import type { CamOperation, CamTool } from '../../engine/cam/types';
import { camCtx } from './generation';
import { addMissing, camTools } from './library';
import { camSetup } from './state';
import { about, blank, COOLANT, measured, type Rows, toolChoice } from './rows';

function latheTools(): CamTool[] {
  const own = camTools().filter(({ type }) => isTurning(type));
  return own.length ? own : camTools();
}

const summary = ({ type, cornerR, dia }: CamTool) =>
  [TOOL_TYPES[type], cornerR && `nose R${cornerR}`, type === 'turngroove' && `${dia} mm wide`]
    .filter(Boolean)
    .join(' · ');

/** Only a boring bar gets into a bore, and only where there is one. */
function suitSide(op: CamOperation): void {
  const setup = camSetup();
  const inside = toolOf(op, camTools())?.type === 'turnboring';
  if (!setup || inside === (op.side === 'inner')) return;
  const ctx = camCtx(setup);
  addMissing(op.type, ctx, op);
  const tool = suitableTool(op.type, camTools(), ctx, op);
  if (tool) takeTool(op, tool);
}

// biome-ignore format: one row a line
export const TURNING_TABS: Rows[] = [
  [
    ['all', toolChoice(latheTools), about(undefined, summary), COOLANT, group('Feed & Speed'),
      blank('css', "Surface Speed (blank = the tool's)", 'm/min'),
      blank('maxRpm', "Top Spindle Speed (blank = the tool's)", 'rpm'),
      { ...measured('rpm', 'Threading Speed', 'rpm'), when: op => op.type === 'turnthread' },
      { ...blank('feedRev', "Feed per Turn (blank = the tool's)", 'mm'), step: 0.05, when: op => op.type !== 'turnthread' }],
  ],
  [
    ['all', info('Turning works on a part that is round about the Z axis, with its front face at the top. The profile is read from the part itself.')],
    [['turnrough', 'turnfinish'], { ...choice('side', 'Side', ['outer', 'Outside'], ['inner', 'Inside (boring)']), onChange: (_, { values }) => suitSide(values) }],
    [['turnrough'], { ...blank('boreStart', 'Hole Already There (radius, blank = as drilled or modelled)', 'mm'), when: op => op.side === 'inner' }],
    [['turnrough', 'turnfinish'], group('Stock to Leave'), length('stockToLeave', 'On the Diameter Side', 0.1)],
    [['turnrough'], length('axialStock', 'On Faces', 0.1)],
    [BLADES, info('The position of a blade is that of its front edge, the one away from the chuck. Set the tool on the machine by that edge.')],
    [['turnsingle'],
      length('position', 'Distance Back from the Front Face'),
      { ...blank('diameter', 'Down to Diameter (blank = use the depth)', 'mm'), optional: true },
      length('depth', 'Depth')],
    [['turnthread'],
      length('threadStart', 'Starts This Far Back from the Front'),
      length('threadLength', 'Thread Length (0 = the straight part at the front)')],
    [['turntransfer'], { ...info('Stops the program with the tool pulled clear so the part can be moved to the second spindle (or turned round in the chuck). Put the operations for the other end after it.'), key: 'transfer' }],
  ],
  [['all', length('turnClear', 'Clearance Round the Stock')]],
  [
    [['turnface'], length('stepdown', 'Depth per Pass (along Z)')],
    [['turnrough'], length('stepdown', 'Depth of Cut (on the radius)')],
    [['turnthread'],
      length('pitch', 'Pitch', 0.25),
      blank('threadDepth', 'Thread Depth (blank = 0.613 × pitch)', 'mm'),
      plain('passes', 'Passes'),
      check('spring', 'One Extra Pass at Full Depth')],
    [['turnchamfer'], length('chamferWidth', 'Chamfer Size', 0.1), check('shoulders', 'Also Chamfer the Shoulders')],
    [BLADES, length('peckDepth', 'Peck Depth (0 = one plunge)')],
  ],
  [['all', info('The tool moves round the outside of the stock between cuts.')]],
];
