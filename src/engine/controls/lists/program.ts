// Which rungs are the program of a controller, and which devices exist only in it: nobody wires, buys or mounts those.
import { groupBy } from '../../../base/maps';
import { someInWords } from '../../../base/words';
import { isHardware, typeOf } from '../ladder/instructions';
import { type Rung, type RungCell, wiringOf } from '../ladder/wiring';
import { devicesOf, isLadder, ladders, lineNo } from '../project';
import type { TagNames } from '../tags/names';
import { isSystem } from '../tags/refs';
import type { ControlProject, LadderDevice } from '../types';
import { namesOf, referencesIn } from './names';
import { type Part, type Parts, partsOf } from './points';
import { referencesOn } from './uses';
import { writtenElsewhere } from './written';

/** What only a controller can do. Relays, timers and counters can be bought. */
function isInstruction({ type, tag }: LadderDevice, names: TagNames): boolean {
  const { box, edge } = typeOf(type);
  if (box) return box !== 'timer' && box !== 'counter';
  const ref = names.refOf(tag);
  return !!edge || ['ons', 'res', 'mcr'].includes(type) || (!!ref && (isSystem(ref.b) || ref.idx !== null));
}

interface LineIssue {
  msg: string;
  sheet: string;
  r?: number;
}

export interface Program {
  parts: Parts;
  rungs: ReadonlySet<Rung>;
  /** Whether relays do the work of a rung. Nothing is settled as long as nothing has an address. */
  isWired(rung: Rung): boolean;
  /**
   * Whether no program file may hold a wired rung: its relay is a safety relay, or the controller asks for it without
   * an input. It would work without the stop buttons of that rung.
   */
  isLeftOut(rung: Rung): boolean;
  /** Whether a device can be touched; one without a name can. */
  exists(tag: string): boolean;
  /** Whether the controller has to do with a part: over a wire, or in its program. */
  knows(part: Part): boolean;
  /** Whether a contact of the program belongs to a device that the controller knows nothing of. */
  isBlind(e: LadderDevice): boolean;
  blind: LineIssue[];
  /** Whether an output of the program, or one that is wired, works the device. */
  drives(tag: string): boolean;
  wires(tag: string): boolean;
}

function blindContacts(
  project: ControlProject,
  program: Set<Rung>,
  isBlind: Program['isBlind'],
): LineIssue[] {
  const all = ladders(project).flatMap(sheet =>
    wiringOf(sheet).rungs.flatMap(rung =>
      program.has(rung) ? rung.cells.flatMap(({ e, r }) => (isBlind(e) ? [{ sheet, r, e }] : [])) : [],
    ),
  );
  return [...groupBy(all, ({ e }) => e.tag)].map(([tag, uses]) => {
    // An edge contact has no address of its own: it goes by what a plain one reads.
    const plain = uses.find(({ e }) => !typeOf(e.type).edge);
    const { sheet, r } = plain ?? uses[0];
    const advice = plain
      ? 'Give this contact an input address'
      : 'Read it over a contact with an input address';
    const msg = `Line ${lineNo(sheet, r)}: the PLC program asks for ${tag}, which is wired outside the controller. ${advice}`;
    return { msg, sheet: sheet.id, r };
  });
}

/** A text, a diagram or a screen is the controller's, and sees no more than that. */
function blindSheets(project: ControlProject, names: TagNames, isBlind: Program['isBlind']): LineIssue[] {
  return project.sheets.flatMap(sheet => {
    if (isLadder(sheet) || sheet.kind === 'machine') return [];
    const asked = new Set(referencesOn(sheet).map(text => names.baseOf(text)));
    const unseen = [...asked].filter(tag => isBlind({ type: 'no', tag }));
    if (!unseen.length) return [];
    const msg = `${sheet.name} asks for ${someInWords(unseen)}, wired outside the controller. Give a contact of it an input address`;
    return [{ msg, sheet: sheet.id }];
  });
}

/** What a program file does with the lines that are wired, in words. */
export const wiredLines = (project: ControlProject, { isWired, isLeftOut }: Program): string[] =>
  ladders(project).flatMap(sheet => {
    const wired = wiringOf(sheet).rungs.filter(rung => rung.outs.length && isWired(rung));
    const say = (rungs: Rung[], words: string) => {
      const lines = rungs.map(({ rows }) => lineNo(sheet, rows[0])).join(', ');
      return lines ? [`${sheet.name}, line ${lines}: ${words}`] : [];
    };
    return [
      ...say(wired.filter(isLeftOut), 'wired outside the controller, and left out'),
      ...say(
        wired.filter(rung => !isLeftOut(rung)),
        'no I/O address, so the controller works nothing there. The wire list wires it outside',
      ),
    ];
  });

/** What the rungs of the program, and its texts, diagrams and screens, name. */
const namedIn = (project: ControlProject, program: Set<Rung>): string[] => [
  ...[...program].flatMap(({ cells }) => cells.flatMap(({ e }) => referencesIn(e))),
  ...project.sheets.flatMap(sheet =>
    isLadder(sheet) || sheet.kind === 'machine' ? [] : referencesOn(sheet),
  ),
];

/** The names of what the outputs of these rungs work, as `tagOf` gives them. */
const drivenBy = (rungs: Iterable<Rung>, tagOf: (e: LadderDevice) => string): Set<string> =>
  new Set(
    [...rungs].flatMap(({ cells }) => cells.flatMap(({ e, T }) => (T.coil || T.drive ? tagOf(e) : []))),
  );

/** The rungs that nobody would wire, told by what stands in them. */
function programIn(all: Rung[], { points, of }: Parts, names: TagNames): Set<Rung> {
  const program = new Set(all.filter(({ cells }) => cells.some(({ e }) => isInstruction(e, names))));
  if (!points.length) return program;
  const wired = new Set<Rung>();
  for (const rung of all) {
    const things = rung.cells.filter(({ e }) => isHardware(e) || e.addr);
    // No program may stand in for a safety relay. What has an address in its circuit is watched besides.
    const isSafe = things.some(({ e }) => e.type === 'srcoil');
    if (!isSafe && things.some(({ e }) => of(e)?.addr)) program.add(rung);
    else if (things.length && !program.has(rung)) wired.add(rung);
  }
  const tagOf = ({ tag }: LadderDevice) => names.deviceOf(tag);
  const others = drivenBy(
    all.filter(rung => !wired.has(rung)),
    tagOf,
  );
  const asked = new Set<string>();
  const outside = new Set<string>();
  const isUnseen = ({ e }: RungCell) => !of(e)?.addr && outside.has(tagOf(e));
  const isRead = ({ e }: RungCell) => of({ type: 'no', tag: e.tag })?.dir === 'IN';
  // Contacts and relays alone can be wired where all that they ask for can be touched. They are if the controller
  // cannot see some of it, or if a wire leads on from there; else it makes relays of its own.
  const isWired = ({ ins, outs }: Rung) =>
    ins.length > 0 &&
    ins.every(cell => of(cell.e)?.addr || isUnseen(cell)) &&
    (ins.some(isUnseen) || outs.some(cell => isRead(cell) || asked.has(tagOf(cell.e))));
  for (const { ins } of wired) for (const { e } of ins) if (!others.has(tagOf(e))) outside.add(tagOf(e));
  for (let size = -1; size < wired.size; ) {
    size = wired.size;
    for (const tag of drivenBy(wired, tagOf)) outside.add(tag);
    for (const { ins } of wired) for (const { e } of ins) asked.add(tagOf(e));
    for (const rung of all) if (!program.has(rung) && isWired(rung)) wired.add(rung);
  }
  return new Set(all.filter(rung => !wired.has(rung)));
}

export function programOf(project: ControlProject): Program {
  const [names, parts] = [namesOf(project), partsOf(project)];
  const hasPoints = parts.points.length > 0;
  const tagOf = ({ tag }: LadderDevice) => names.deviceOf(tag);
  const all = ladders(project).flatMap(sheet => wiringOf(sheet).rungs);
  const program = programIn(all, parts, names);
  const driven = (rungs: Iterable<Rung>) => drivenBy(rungs, tagOf);
  const hardware = new Set(devicesOf(project).flatMap(({ e }) => (isHardware(e) ? tagOf(e) : [])));
  const real = new Set([...hardware, ...devicesOf(project).flatMap(({ e }) => (e.addr ? tagOf(e) : []))]);
  const inside = new Set<string>();
  // A button on a screen or a program text closes no contact that one could buy. The sensors of a machine do, where
  // there is no controller.
  const sheets = project.sheets.filter(({ kind }) => hasPoints || kind !== 'machine');
  const written = writtenElsewhere({ ...project, sheets }).map(tag => names.deviceOf(tag));
  const wiredRungs = () => all.filter(rung => !program.has(rung));
  // A relay of the program has no contacts, so a rung that asks for one belongs to the program as well.
  for (let size = -1; size < program.size; ) {
    size = program.size;
    const wired = driven(wiredRungs());
    for (const tag of [...written, ...driven(program)])
      if (!real.has(tag) && !wired.has(tag)) inside.add(tag);
    for (const rung of all)
      if (rung.cells.some(({ e, T }) => T.contact && inside.has(tagOf(e)))) program.add(rung);
  }
  const wiredTags = new Set(wiredRungs().flatMap(({ cells }) => cells.map(({ e }) => tagOf(e))));
  const [worked, wired] = [driven(program), driven(wiredRungs())];
  // The sensors of a machine stand for real ones.
  const operated = writtenElsewhere({
    ...project,
    sheets: project.sheets.filter(({ kind }) => kind !== 'machine'),
  });
  const known = new Set(operated.map(tag => names.deviceOf(tag)));
  const isWired = (rung: Rung) => hasPoints && !program.has(rung);
  const outside = new Set(all.filter(isWired).flatMap(({ cells }) => cells.map(({ e }) => e)));
  const isBlind = (e: LadderDevice) =>
    !outside.has(e) &&
    hasPoints &&
    !!typeOf(e.type).contact &&
    !parts.of(e)?.addr &&
    wiredTags.has(tagOf(e)) &&
    !worked.has(tagOf(e)) &&
    (hardware.has(tagOf(e)) || !known.has(tagOf(e)));
  const unread = new Set(
    namedIn(project, program).flatMap(tag =>
      parts.of({ type: 'no', tag })?.addr ? [] : names.deviceOf(tag),
    ),
  );
  return {
    parts,
    rungs: program,
    isWired,
    isLeftOut: rung =>
      isWired(rung) && rung.outs.some(({ e }) => e.type === 'srcoil' || unread.has(tagOf(e))),
    exists: tag => !isSystem(tag) && (!tag || real.has(tag) || wiredTags.has(tag)),
    knows: ({ addr, cells }) => !!addr || !cells.every(({ e }) => outside.has(e)),
    isBlind,
    drives: tag => worked.has(tag),
    wires: tag => wired.has(tag),
    blind: [...blindContacts(project, program, isBlind), ...blindSheets(project, names, isBlind)],
  };
}
