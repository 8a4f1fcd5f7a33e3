// The tool that a new operation starts with.
import { DRILL_MATCH } from '../../engine/cam/cycles';
import { sameAngle } from '../../engine/cam/recognition/dovetails';
import { openHoles } from '../../engine/cam/recognition/holes';
import { isTurning, type OpKind } from '../../engine/cam/kinds';
import { dovetailTools, highestNumber } from '../../engine/cam/sample-tools';
import { BEAM_TOOLS, type ToolKind } from '../../engine/cam/tools';
import type { CamSetup, CamTool } from '../../engine/cam/types';
import { camCtx } from './generation';
import { camTools, saveTools } from './library';
import { PROBES, SURFACES, WATERLINES } from './operation-fields';
import { BLADES } from './turning-fields';

/**
 * The library is read anew at each call, and `filter` returns a new array, so callers may sort the
 * result without reordering the library.
 */
const all = (kind: ToolKind) => camTools().filter(({ type }) => type === kind);
/**
 * The order of the library decides between several tools that fit.
 */
const first = (kind: ToolKind, fits = (_dia: number) => true) => all(kind).find(({ dia }) => fits(dia));

function latheTool(kind: OpKind): CamTool | undefined {
  const suited = all(
    BLADES.includes(kind) ? 'turngroove' : kind === 'turnthread' ? 'turnthread' : 'turngeneral',
  );
  // The smallest corner radius comes first: of 0.8 and 0.4, the tool with 0.4 is taken.
  if (kind === 'turnfinish' || kind === 'turnchamfer') suited.sort((a, b) => a.cornerR - b.cornerR);
  // Any turning tool is better than none; without one the operation starts with no tool.
  return suited[0] ?? camTools().find(({ type }) => isTurning(type));
}

/** The largest that fits a slot. */
function dovetailCutter(setup: CamSetup | null): CamTool | undefined {
  // Asking for a default can change the library: if it holds no dovetail cutter, the sample ones
  // are added and saved, numbered after the tools already there.
  if (!first('dovetail')) saveTools([...camTools(), ...dovetailTools(highestNumber(camTools(), 29) + 1)]);
  const slots = setup ? camCtx(setup).dovetails() : [];
  // One slot has to meet all three conditions. For a slot 12 wide at the bottom and 6 deep,
  // cutters of 10 and 12 at its angle with flutes of 6 or more fit, and one of 14 does not; the
  // sort then puts 12 first. The 0.001 absorbs rounding.
  const fitting = all('dovetail').filter(({ taperAngle, dia, fluteLength }) =>
    slots.some(
      ({ angle, bottom, depth }) =>
        sameAngle(angle, taperAngle) && dia <= bottom + 1e-3 && fluteLength >= depth - 1e-3,
    ),
  );
  // Where no slot was found or none fits, any dovetail cutter will do.
  return fitting.sort((a, b) => b.dia - a.dia)[0] ?? first('dovetail');
}

/**
 * The first matching case decides. The result is undefined if the library lacks a suitable kind,
 * so callers must allow for no tool.
 */
export function defaultToolFor(kind: OpKind, setup: CamSetup | null): CamTool | undefined {
  if (isTurning(kind)) return latheTool(kind);
  if (kind === 'dovetail') return dovetailCutter(setup);
  if (kind === 'drill') {
    // Without a setup there are no holes to compare, and the first drill is taken.
    const holes = setup ? openHoles(camCtx(setup)) : [];
    return (
      first('drill', dia => holes.some(hole => Math.abs(hole.dia - dia) < DRILL_MATCH)) ?? first('drill')
    );
  }
  if (PROBES.includes(kind)) return first('probe');
  if (kind === 'additive') return first('extruder');
  if (kind === 'profile2d') return first('laser') ?? camTools().find(({ type }) => BEAM_TOOLS.includes(type));
  if ([...SURFACES, ...WATERLINES, 'project', 'rotary'].includes(kind)) return first('ball');
  // A face mill is preferred; a flat one takes its place only from a diameter of 10 up.
  if (kind === 'face') return first('face') ?? first('flat', dia => dia >= 10);
  if (['chamfer2d', 'engrave', 'deburr'].includes(kind)) return first('chamfer');
  // These three kinds prefer a flat tool of at most 6. If there is none, and for every kind not
  // handled above, the first flat tool is used.
  return (['bore', 'circular', 'thread'].includes(kind) && first('flat', dia => dia <= 6)) || first('flat');
}
