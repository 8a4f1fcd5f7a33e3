// Which rungs are the program of a controller, and which devices exist only in it: nobody wires, buys or mounts those.
import {
  type ControlProject,
  devicesOf,
  ioList,
  isSystem,
  type LadderDevice,
  ladders,
  namesOf,
  type Rung,
  type TagNames,
  typeOf,
  wiringOf,
  writtenElsewhere,
} from '../../controls';
import { isHardware } from './devices';

/** What only a controller can do. Relays, timers and counters can be bought. */
function isInstruction({ type, tag }: LadderDevice, names: TagNames): boolean {
  const { box, edge } = typeOf(type);
  if (box) return box !== 'timer' && box !== 'counter';
  const ref = names.refOf(tag);
  return !!edge || ['ons', 'res', 'mcr'].includes(type) || (!!ref && (isSystem(ref.b) || ref.idx !== null));
}

export interface Program {
  rungs: ReadonlySet<Rung>;
  /** Whether a device can be touched; one without a name can. */
  exists(tag: string): boolean;
}

export function programOf(project: ControlProject): Program {
  const [names, points] = [namesOf(project), new Set(ioList(project).map(({ tag }) => tag))];
  const all = ladders(project).flatMap(sheet => wiringOf(sheet).rungs);
  const program = new Set(
    all.filter(({ cells }) => {
      const hardware = cells.filter(({ e }) => isHardware(e) || e.addr);
      const run = points.size && (!hardware.length || hardware.some(({ e }) => points.has(e.tag)));
      return run || cells.some(({ e }) => isInstruction(e, names));
    }),
  );
  const real = new Set(
    devicesOf(project).flatMap(({ e }) => (isHardware(e) || e.addr ? names.deviceOf(e.tag) : [])),
  );
  const inside = new Set<string>();
  // A button on a screen or a program text closes no contact that one could buy. The sensors of a machine do, where
  // there is no controller.
  const sheets = project.sheets.filter(({ kind }) => points.size || kind !== 'machine');
  const written = writtenElsewhere({ ...project, sheets }).map(tag => names.deviceOf(tag));
  // A relay of the program has no contacts, so a rung that asks for one belongs to the program as well.
  for (let size = -1; size < program.size; ) {
    size = program.size;
    const driven = (rungs: Iterable<Rung>) =>
      [...rungs].flatMap(({ cells }) =>
        cells.flatMap(({ e, T }) => (T.coil || T.drive ? names.deviceOf(e.tag) : [])),
      );
    const wired = new Set(driven(all.filter(rung => !program.has(rung))));
    for (const tag of [...written, ...driven(program)])
      if (!real.has(tag) && !wired.has(tag)) inside.add(tag);
    for (const rung of all)
      if (rung.cells.some(({ e, T }) => T.contact && inside.has(names.deviceOf(e.tag)))) program.add(rung);
  }
  const wiredTags = new Set(
    all
      .filter(rung => !program.has(rung))
      .flatMap(({ cells }) => cells.map(({ e }) => names.deviceOf(e.tag))),
  );
  return {
    rungs: program,
    exists: tag => !isSystem(tag) && (!tag || real.has(tag) || wiredTags.has(tag)),
  };
}
