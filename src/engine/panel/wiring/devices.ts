// Ladder devices as things in a panel: where they are mounted, and what their terminals are called.
import { groupBy } from '../../../base/maps';
import { type ControlProject, devicesOf, isField, type LadderDevice, typeOf } from '../../controls';

export type Location = 'panel' | 'door' | 'field';

const DOOR = new Set(['pbno', 'pbnc', 'ss', 'ss3', 'estop', 'light']);
const FIELD = new Set(['lsno', 'lsnc', 'sol', 'horn']);

export const PLC_TAG = 'PLC1';

export const locationOf = ({ type }: LadderDevice): Location =>
  DOOR.has(type) ? 'door' : FIELD.has(type) ? 'field' : 'panel';

export function doorParts(
  project: ControlProject,
): Required<Pick<LadderDevice, 'tag' | 'type' | 'desc' | 'color'>>[] {
  const byTag = groupBy(
    devicesOf(project).filter(({ e }) => e.tag && locationOf(e) === 'door'),
    ({ e }) => e.tag,
  );
  return [...byTag].map(([tag, [{ e }]]) => ({
    tag,
    type: e.type,
    desc: e.desc ?? '',
    color: e.color ?? '',
  }));
}

export type Terminals = readonly [left: string, right: string];

const TERMINALS = new Map<string, Terminals>(
  Object.entries({
    'otl otu tgl': ['A1', 'A2'],
    'no tono': ['13', '14'],
    'nc tonc': ['11', '12'],
    ol: ['95', '96'],
    'pbno lsno ss': ['3', '4'],
    'pbnc lsnc': ['1', '2'],
    light: ['X1', 'X2'],
  } as const).flatMap(([types, pair]) => types.split(' ').map(type => [type, pair] as const)),
);

/** Those of the first device of its kind under a tag. */
function terminalsOf({ type }: LadderDevice): Terminals {
  const { coil, box } = typeOf(type);
  return coil || box === 'timer' || box === 'counter' ? ['A1', 'A2'] : (TERMINALS.get(type) ?? ['1', '2']);
}

/** An overload relay has one contact that opens when it trips, and one that closes. */
export const terminalsOfOverload = (opens: boolean): Terminals => (opens ? ['95', '96'] : ['97', '98']);

/** More of them come as further blocks on the device. An overload has one 95/96, and a fuse is one fuse. */
const comesInBlocks = ({ type }: LadderDevice) =>
  !!typeOf(type).contact || (isField(type) && type !== 'ol' && type !== 'fuse');

/** Hands out terminals: each further contact of a tag gets a pair of its own, 23/24, 33/34 or 21/22, 31/32. */
export function terminalNamer(): (device: LadderDevice) => Terminals {
  const taken = new Set<string>();
  const lastBlock = new Map<string, number>();
  return device => {
    const first = terminalsOf(device);
    if (!comesInBlocks(device)) return first;
    const key = `${device.tag}:${first[0]}`;
    if (!taken.has(key)) {
      taken.add(key);
      return first;
    }
    const digit = typeOf(device.type).closed ? 1 : 3;
    const block = (lastBlock.get(`${device.tag}:${digit}`) ?? 1) + 1;
    lastBlock.set(`${device.tag}:${digit}`, block);
    return [`${block}${digit}`, `${block}${digit + 1}`];
  };
}
