// The tools of a first start, and what is added to a library that is older than some kinds.
import { having, isNumber, isText } from '../../base/checks';
import { TOOL_TYPES, type ToolKind } from './tool-kinds';
import { nameOf } from './tool-names';
import type { CamTool } from './types';

const { round, min, max } = Math;
type Draft = Omit<CamTool, 'id' | 'n'>;
type Row = [type: ToolKind, dia: number, desc?: string, more?: Partial<CamTool>];

const numbered = (drafts: Draft[], first: number): CamTool[] =>
  drafts.map((draft, i) => ({ ...draft, id: `tool${first + i}`, n: first + i }));

export const highestNumber = (tools: CamTool[], atLeast = 0): number =>
  max(atLeast, ...tools.map(({ n }) => n));

function mill([type, dia, desc, more]: Row): Draft {
  const rpm = min(24000, 60000 / max(dia, 2.5));
  // biome-ignore format: in their groups
  const sizes = {
    type, dia, flutes: 2, fluteLength: round(3 * dia), length: round(3 * dia + 30), shank: dia,
    rpm: round(rpm), feed: round(rpm * 2 * 0.05), plunge: 300, cornerR: 0, tipAngle: 118, taperAngle: 45,
  };
  return { ...sizes, desc: desc ?? nameOf({ ...sizes, ...more }), ...more };
}

function drill(dia: number, desc?: string): Draft {
  const fluteLength = round(6 * dia + 10);
  const rpm = min(6000, round(25000 / dia));
  const feed = round(rpm * 0.06 * max(1, dia / 4));
  return mill(['drill', dia, desc, { fluteLength, length: fluteLength + 30, rpm, feed, plunge: feed }]);
}

export const newDrill = (dia: number, n: number): CamTool => numbered([drill(dia)], n)[0];

const TAP_DRILLS = new Map([[3.3, 4], [4.2, 5], [6.8, 8]]); // biome-ignore format: a list

const basicTools = (): Draft[] => [
  ...[6, 3, 10, 1.5].map(dia => mill(['flat', dia])),
  ...[6, 3].map(dia => mill(['ball', dia])),
  mill(['bull', 8, undefined, { cornerR: 1 }]),
  mill(['face', 50, undefined, { flutes: 4, rpm: 3000, feed: 900 }]),
  ...[2, 2.5, 3, 3.3, 4, 4.2, 5, 6, 6.5, 6.8, 8, 8.5, 10, 12].map(dia =>
    drill(dia, TAP_DRILLS.has(dia) ? `Ø${dia} mm drill (M${TAP_DRILLS.get(dia)} tap)` : undefined),
  ),
  mill(['spot', 6, undefined, { tipAngle: 90 }]),
  mill(['chamfer', 10]),
  mill(['flat', 6.35, '1/4" flat end mill']),
  mill(['flat', 3.175, '1/8" flat end mill']),
  mill(['ball', 6.35, '1/4" ball end mill']),
  drill(6.35, '1/4" drill'),
  drill(3.175, '1/8" drill'),
];

// biome-ignore format: a table
const DOVETAILS: [dia: number, angle: number, fluteLength: number, inches?: string][] = [
  [10, 60, 4], [12.7, 60, 5, '1/2'], [19.05, 60, 8, '3/4'], [25.4, 60, 11, '1'], [12.7, 45, 4.5, '1/2'],
];

export const dovetailTools = (first = 30): CamTool[] =>
  numbered(
    DOVETAILS.map(([dia, taperAngle, fluteLength, inches]) =>
      // biome-ignore format: in their groups
      mill(['dovetail', dia, inches && `Ø${dia} mm (${inches}") ${taperAngle}° dovetail cutter`, {
        flutes: 4, fluteLength, length: fluteLength + 40, shank: dia <= 10 ? 6 : 10,
        rpm: min(8000, round(40000 / dia)), feed: 250, plunge: 100, taperAngle,
      }]),
    ),
    first,
  );

const runs = (rpm: number, feed: number) => ({ rpm, feed, plunge: feed });
const jet = (feed: number) => ({ flutes: 0, fluteLength: 0, length: 0, ...runs(0, feed) });

// biome-ignore format: a table
const SPECIAL: Row[] = [
  ['taper', 6, undefined, { fluteLength: 20, taperAngle: 3 }],
  ['slotmill', 20, undefined, { flutes: 6, fluteLength: 4, shank: 8, feed: 200 }],
  ['lollipop', 8, 'Ø8 mm lollipop mill (Ø4 neck)', { fluteLength: 8, shank: 4 }],
  ['radius', 10, undefined, { fluteLength: 4, cornerR: 2 }],
  ['form', 12, 'Ø12 mm form mill (profile ground to the job)', { fluteLength: 6 }],
  ['threadmill', 4.5, 'Ø4.5 mm thread mill, 1 mm pitch (M6 and up)', { flutes: 3, fluteLength: 12, pitch: 1 }],
  ['engrave', 6, '60° engraving tool, Ø6 shank', { fluteLength: 8, rpm: 18000, feed: 500, tipAngle: 60, taperAngle: 30 }],
  ['center', 3.15, 'Center drill No. 3 (Ø3.15 pilot)', { ...runs(3000, 120), tipAngle: 60 }],
  ['cbore', 10.5, 'Ø10.5 mm counterbore (M6 cap screw)', { ...runs(1200, 100), pilot: 6.6 }],
  ['csink', 12.4, undefined, { ...runs(1000, 100), tipAngle: 90 }],
  ['reamer', 6, 'Ø6 H7 reamer', { flutes: 6, fluteLength: 26, ...runs(700, 90) }],
  ['reamer', 8, 'Ø8 H7 reamer', { flutes: 6, fluteLength: 33, ...runs(550, 80) }],
  ['boring', 20, 'Boring bar, set to Ø20', { flutes: 1, fluteLength: 40, ...runs(1500, 90) }],
  ['tapR', 4, undefined, { ...runs(500, 350), pitch: 0.7 }],
  ['tapR', 5, undefined, { ...runs(450, 360), pitch: 0.8 }],
  ['tapR', 6, undefined, { ...runs(400, 400), pitch: 1 }],
  ['tapR', 8, undefined, { ...runs(320, 400), pitch: 1.25 }],
  ['tapL', 6, undefined, { ...runs(400, 400), pitch: 1 }],
  ['probe', 6, 'Touch probe, Ø6 ruby ball', { flutes: 0, fluteLength: 6, length: 60, rpm: 0, feed: 200, plunge: 100 }],
  ['laser', 0.2, undefined, { ...jet(1200), pierce: 0.2, power: 80 }],
  ['waterjet', 0.9, undefined, { ...jet(300), pierce: 1.5, power: 100 }],
  ['plasma', 1.5, undefined, { ...jet(2500), pierce: 0.5, power: 100 }],
  ['extruder', 0.4, '0.4 mm nozzle, 1.75 mm filament', jet(3000)],
  ['extruder', 0.6, '0.6 mm nozzle, 1.75 mm filament', jet(3000)],
];

export const extraTools = (first = 40): CamTool[] =>
  numbered(
    SPECIAL.map(([type, dia, desc, more]) =>
      // biome-ignore format: in their groups
      mill([type, dia, desc, {
        fluteLength: round(2.5 * dia), length: round(2.5 * dia + 35),
        rpm: min(18000, round(50000 / max(dia, 3))), feed: 400, plunge: 150, ...more,
      }]),
    ),
    first,
  );

// biome-ignore format: in their groups
const INSERT = {
  flutes: 1, fluteLength: 0, length: 100, shank: 20, rpm: 1200, feed: 200, plunge: 100,
  cornerR: 0.8, tipAngle: 80, taperAngle: 0, css: 180, maxRpm: 3000, feedRev: 0.2, holder: 'turret',
};

const BORING = { cornerR: 0.4, feedRev: 0.12, css: 150 };

// biome-ignore format: a table
const TURNING: Row[] = [
  ['turngeneral', 0, 'Roughing tool, 80° insert, R0.8', { feedRev: 0.25 }],
  ['turngeneral', 0, 'Finishing tool, 35° insert, R0.4', { cornerR: 0.4, tipAngle: 35, feedRev: 0.1, css: 220 }],
  ['turngroove', 3, undefined, { cornerR: 0.2, feedRev: 0.08, css: 120 }],
  ['turnthread', 0, undefined, { cornerR: 0, tipAngle: 60, pitch: 1.5, feedRev: 1.5, css: 90, rpm: 500 }],
  ['turnboring', 16, undefined, BORING],
  ['turncustom', 0, undefined, { cornerR: 0.4 }],
];

export const turningTools = (first = 70): CamTool[] =>
  numbered(
    TURNING.map(([type, dia, desc, more]) => mill([type, dia, desc, { ...INSERT, ...more }])),
    first,
  );

/** The sizes that boring bars are made in. */
const BARS = [32, 25, 20, 16, 12, 10, 8, 6, 5, 4];

const bar = (dia: number): Draft => mill(['turnboring', dia, undefined, { ...INSERT, ...BORING }]);

/** A boring bar with some room in a hole; none for one that is too small. */
export const newBar = (hole: number, n: number): CamTool[] =>
  numbered(
    BARS.filter(dia => dia <= 0.9 * hole)
      .slice(0, 1)
      .map(bar),
    n,
  );

export const defaultTools = (): CamTool[] => [
  ...numbered(basicTools(), 1),
  ...dovetailTools(),
  ...extraTools(),
  ...turningTools(),
];

/** For the user to give it its sizes. */
export const newTool = (n: number): CamTool => ({
  ...defaultTools()[0],
  id: `tool${Date.now()}`,
  n,
  desc: 'New tool',
});

/** Appends the samples of the kinds that the library lacks, and answers them. */
export function addMissingTools(library: CamTool[]): CamTool[] {
  const present = new Set(library.map(({ type }) => type));
  const missing = [...dovetailTools(), ...extraTools(), ...turningTools()].filter(
    ({ type }) => !present.has(type),
  );
  const added = numbered(missing, highestNumber(library, 39) + 1);
  library.push(...added);
  return added;
}

const isTool = having({
  id: isText,
  n: isNumber,
  dia: isNumber,
  type: type => Object.hasOwn(TOOL_TYPES, type as string),
});

/** The tool that the program gives this description. */
function toolCalled(desc: string): Draft | undefined {
  const dia = Number(/Ø([\d.]+)/.exec(desc)?.[1]);
  return [...defaultTools(), newTool(0), drill(dia), bar(dia)].find(one => one.desc === desc);
}

/** Older libraries do not tell who wrote a description, and kept the program's own when a tool got other sizes. */
function withAuthor(tool: CamTool): CamTool {
  const name = nameOf(tool);
  if (tool.typed !== undefined || tool.desc === name) return tool;
  const called = toolCalled(tool.desc);
  if (!called) return { ...tool, typed: true };
  return nameOf(called) === name ? tool : { ...tool, desc: name };
}

/** The usable tools of a stored list. */
export const readTools = (stored: unknown): CamTool[] =>
  (Array.isArray(stored) ? (stored.filter(isTool) as CamTool[]) : []).map(tool =>
    withAuthor(mill([tool.type, tool.dia, undefined, tool]) as CamTool),
  );
