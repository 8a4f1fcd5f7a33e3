// The kinds of part that a machine is built from: their tag slots, their settings and what can break in them.
// X runs along a conveyor, Z across it, Y upwards.
import { newId } from '../controls/blank';

/** "out" and "nout" are written by the program, "in" and "num" by the machine. */
export type TagDirection = 'out' | 'in' | 'nout' | 'num';

/**
 * The first entry of each row in tags and num is a key of d. For a tag slot d holds the name of
 * the tag, for a setting it holds the number. A new conveyor thus has its run slot on CONV, while
 * its blank rev slot is connected to nothing.
 */
export interface MachinePartKind {
  name: string;
  tags: [field: string, label: string, direction: TagDirection][];
  /** The fields of a new part. */
  d: Record<string, string | number>;
  /** The numbers that the parts dialog offers. */
  num: [field: string, label: string][];
}

/**
 * The kinds share these two rows in their num lists, so a change to a label here shows for each
 * kind that uses it.
 */
const X: [string, string] = ['x', 'Position X'];
const Z: [string, string] = ['z', 'Position Z'];

// biome-ignore format: one line for each list of a kind
const KINDS = {
  conveyor: {
    name: 'Conveyor',
    tags: [['run', 'Run', 'out'], ['rev', 'Reverse (optional)', 'out']],
    d: { run: 'CONV', rev: '', x: 0, z: 0, len: 1600, wid: 300, h: 500, speed: 250 },
    num: [['len', 'Length (mm)'], ['speed', 'Speed (mm/s)'], X, Z],
  },
  source: {
    name: 'Box feeder',
    tags: [['feed', 'Feed one box (optional: blank = automatic)', 'out']],
    d: { feed: '', x: -700, z: 0, every: 3, mix: 0 },
    num: [['every', 'Seconds between boxes'], ['mix', 'Share of tall boxes (0 to 1)'], X, Z],
  },
  sensor: {
    name: 'Photo-eye',
    tags: [['tag', 'Sees a box', 'in']],
    d: { tag: 'PE1', x: 400, z: 0, minH: 0 },
    num: [X, Z, ['minH', 'Only boxes taller than (mm, 0 = any)']],
  },
  pusher: {
    name: 'Pusher (air cylinder)',
    tags: [['ext', 'Extend', 'out'], ['out', 'Fully out switch', 'in'], ['home', 'Home switch', 'in']],
    d: { ext: 'PUSH', out: 'PUSH_OUT', home: 'PUSH_HOME', x: 400, z: 0, stroke: 320, time: 0.5 },
    num: [X, Z, ['time', 'Seconds to extend']],
  },
  bin: {
    name: 'Bin (counts boxes)',
    tags: [['count', 'Boxes in it', 'num']],
    d: { count: 'BIN1', x: 400, z: 420 },
    num: [X, Z],
  },
  tank: {
    name: 'Tank',
    tags: [
      ['fill', 'Fill valve', 'out'], ['drain', 'Drain valve', 'out'], ['pump', 'Pump out (optional)', 'out'],
      ['low', 'Low level switch', 'in'], ['high', 'High level switch', 'in'], ['level', 'Level, 0 to 100', 'num'],
    ],
    d: {
      fill: 'FILL', drain: 'DRAIN', pump: '', low: 'LSL', high: 'LSH', level: 'LEVEL',
      x: 0, z: 0, cap: 100, start: 10, inRate: 12, outRate: 8, lowAt: 15, highAt: 85,
    },
    num: [
      ['inRate', 'Fill rate (% per second)'], ['outRate', 'Drain rate (% per second)'],
      ['lowAt', 'Low switch at (%)'], ['highAt', 'High switch at (%)'], X, Z,
    ],
  },
  door: {
    name: 'Roll-up door',
    tags: [
      ['up', 'Motor up', 'out'], ['down', 'Motor down', 'out'], ['top', 'Open limit switch', 'in'],
      ['bottom', 'Closed limit switch', 'in'], ['eye', 'Safety photo-eye', 'in'],
    ],
    d: {
      up: 'UP', down: 'DOWN', top: 'LS_OPEN', bottom: 'LS_CLOSED', eye: 'PE_DOOR',
      x: 0, z: 0, wid: 1400, hgt: 1200, time: 4,
    },
    num: [['time', 'Seconds to open'], X, Z],
  },
  lamp: {
    name: 'Lamp',
    tags: [['tag', 'On', 'out']],
    d: { tag: 'PL1', x: 0, z: 0, y: 900, color: 'G' },
    num: [X, Z, ['y', 'Height']],
  },
  motor: {
    name: 'Motor with fan',
    tags: [['run', 'Run', 'out'], ['ol', 'Overload tripped', 'in']],
    d: { run: 'M1', ol: 'OL1', x: 0, z: 0 },
    num: [X, Z],
  },
  lift: {
    name: 'Lift (3 floors)',
    tags: [
      ['up', 'Motor up', 'out'], ['down', 'Motor down', 'out'],
      ['at1', 'Car at floor 1', 'in'], ['at2', 'Car at floor 2', 'in'], ['at3', 'Car at floor 3', 'in'],
      ['floor', 'Floor number (0 between floors)', 'num'],
    ],
    d: { up: 'LIFT_UP', down: 'LIFT_DOWN', at1: 'AT1', at2: 'AT2', at3: 'AT3', floor: 'FLOOR', x: 0, z: 0, time: 2.5 },
    num: [['time', 'Seconds per floor'], X, Z],
  },
  drive: {
    name: 'Motor with speed drive (VFD)',
    tags: [
      ['run', 'Run', 'out'], ['rev', 'Reverse (optional)', 'out'], ['speed', 'Speed wanted, 0 to 100 %', 'nout'],
      ['actual', 'Speed now, %', 'num'], ['atspeed', 'At speed', 'in'], ['flt', 'Drive fault', 'in'],
    ],
    d: {
      run: 'DRV_RUN', rev: '', speed: 'DRV_SPEED', actual: 'DRV_ACTUAL', atspeed: 'DRV_AT_SPEED', flt: 'DRV_FAULT',
      x: 0, z: 0, ramp: 3,
    },
    num: [['ramp', 'Seconds from stop to full speed'], X, Z],
  },
  oven: {
    name: 'Oven (heater and temperature sensor)',
    tags: [['heat', 'Heater power, 0 to 100 %', 'nout'], ['temp', 'Temperature, °C', 'num']],
    d: { heat: 'HEAT', temp: 'TEMP', x: 0, z: 0, tau: 12, gain: 2 },
    num: [
      ['gain', 'Degrees above room temperature per 1 % of heat'], ['tau', 'How slowly it responds (seconds)'], X, Z,
    ],
  },
  axis: {
    name: 'Positioning axis (servo)',
    tags: [
      ['enable', 'Enable', 'out'], ['home', 'Go home', 'out'], ['target', 'Position wanted, mm', 'nout'],
      ['pos', 'Position now, mm', 'num'], ['inpos', 'In position', 'in'], ['homed', 'Homed', 'in'],
    ],
    d: {
      enable: 'AX_ENABLE', home: 'AX_HOME', target: 'AX_TARGET', pos: 'AX_POS', inpos: 'AX_IN_POS', homed: 'AX_HOMED',
      x: 0, z: 0, len: 800, speed: 300, accel: 600,
    },
    num: [['len', 'Travel (mm)'], ['speed', 'Top speed (mm/s)'], ['accel', 'Acceleration (mm/s²)'], X, Z],
  },
  press: {
    name: 'Press (with light curtain)',
    tags: [
      ['down', 'Ram down', 'out'], ['top', 'Ram at top', 'in'], ['bottom', 'Ram at bottom', 'in'],
      ['lc', 'Light curtain clear', 'in'],
    ],
    d: { down: 'PRESS_DOWN', top: 'AT_TOP', bottom: 'AT_BOTTOM', lc: 'LC_CLEAR', x: 0, z: 0, time: 0.8 },
    num: [['time', 'Seconds for a stroke'], X, Z],
  },
  pb: { name: 'Pushbutton', tags: [['tag', 'Pressed', 'in']], d: { tag: 'PB1', text: 'START', color: 'G' }, num: [] },
  sw: { name: 'Selector switch', tags: [['tag', 'On', 'in']], d: { tag: 'SS1', text: 'AUTO' }, num: [] },
} satisfies Record<string, MachinePartKind>;

/**
 * The kinds come from the keys of the table, so adding an entry there extends this union and the
 * part types built from it. The satisfies clause checks each entry without losing those exact
 * keys.
 */
export type PartType = keyof typeof KINDS;
/**
 * The same table under a wider type, in which d can be indexed by any field name. That suits code
 * that handles a part without knowing its kind.
 */
export const PARTS2: Record<PartType, MachinePartKind> = KINDS;
/**
 * Only the table's own keys count. A plain "in" test would also accept inherited names such as
 * "constructor", and a lookup by that name would then give something that is not a kind.
 */
export const isPartType = (type: unknown): type is PartType =>
  typeof type === 'string' && Object.hasOwn(KINDS, type);

/**
 * These are optional and are not in the defaults of any kind, so a part made without overrides has
 * neither.
 */
interface Flags {
  /** A pushbutton that lifts the boxes at the photo-eyes off the line. */
  takes?: boolean;
  /** Wired normally closed: the tag is on until it is operated. */
  inv?: boolean;
}
/**
 * The fields of a part are typed from the defaults in d, so a field missing there is unknown to
 * the compiler. Indexing by kind keeps id, type and fields together, which lets a test of type
 * narrow a part to its own fields.
 */
type Parts = { [K in PartType]: { id: string; type: K } & (typeof KINDS)[K]['d'] & Flags };
export type PartOf<K extends PartType> = Parts[K];
export type MachinePart = Parts[PartType];
export type OperatorPart = PartOf<'pb' | 'sw'>;

/**
 * The overrides are spread last, so they win over the defaults and could even replace the
 * generated id. The defaults are flat, so each part gets its own copy and editing one leaves the
 * table as it was.
 */
export const newPart = <K extends PartType>(type: K, overrides: Partial<PartOf<K>> = {}): PartOf<K> =>
  ({ id: newId('mp'), type, ...PARTS2[type].d, ...overrides }) as PartOf<K>;

/**
 * The parts keep the order of the sheet, and the test rig picks them by index in this list. The
 * traffic challenge depends on that: lamps 0 to 2 are one road and 3 to 5 the other, so reordering
 * lamps changes what is checked. The array is new, but its parts are those of the sheet.
 */
export const partsOf = <K extends PartType>(sheet: { parts: MachinePart[] }, type: K) =>
  sheet.parts.filter(part => part.type === type) as PartOf<K>[];

/**
 * These two kinds are the ones with a text of their own, which the page prints and by which the
 * rig finds a button.
 */
export const isOperator = (part: MachinePart): part is OperatorPart =>
  part.type === 'pb' || part.type === 'sw';

/** A part's fields by the names that the table gives them. */
export const fieldsOf = (part: MachinePart) => part as unknown as Record<string, string | number | undefined>;

/**
 * Picks the names of the fields that hold numbers, so that setting cannot be asked for a tag name.
 * The speed of a conveyor is a number and is accepted; the speed of a drive is the name of a tag
 * and does not compile.
 */
type NumberField<Part> = { [F in keyof Part]: Part[F] extends number ? F : never }[keyof Part] & string;

/** A size, rate or time that makes no sense at 0: the kind's default stands in for it. */
export const setting = <Part extends MachinePart>(part: Part, field: NumberField<Part>): number =>
  (fieldsOf(part)[field] || PARTS2[part.type].d[field]) as number;

/** The slots of a part that are connected to a tag. */
export const slotsOf = (part: MachinePart) =>
  PARTS2[part.type].tags.flatMap(([field, label, dir]) => {
    // A missing field counts as blank, and the name is trimmed and put in capitals, so " conv "
    // and "CONV" are one tag. The part itself is not changed.
    const name = String(fieldsOf(part)[field] ?? '')
      .trim()
      .toUpperCase();
    // An empty list makes flatMap leave the slot out, so a blank optional slot yields no row on
    // the printed page.
    return name ? [{ name, label, dir }] : [];
  });

/**
 * The keys are the letters that the color field of lamps and pushbuttons holds; both start out as
 * G.
 */
export const LAMP_COLORS = new Map([
  ['R', '#e5484d'],
  ['G', '#3aa757'],
  ['A', '#f0a020'],
  ['W', '#f2f2f2'],
  ['B', '#2f8be0'],
]);

/**
 * Millimetres. The two heights are what a photo-eye with a minH can tell apart: a limit of 200
 * lies between 120 and 260.
 */
export const BOX = { w: 180, short: 120, tall: 260 };

/**
 * Conveyor, door and lift share this text; the key beside it, not the text, is what a test sets as
 * the fault of a part.
 */
const JAM = 'Jammed (will not move)';

/** Key and label of what can be broken in a running part. */
export const FAULTS: Partial<Record<PartType, Record<string, string>>> = {
  sensor: { stuckOn: 'Stuck on (dirty lens)', stuckOff: 'Stuck off (unplugged)' },
  motor: { trip: 'Overload tripped' },
  conveyor: { jam: JAM },
  pusher: { stuck: 'Stuck (no air)' },
  tank: { leak: 'Leaking' },
  door: { jam: JAM },
  lift: { jam: JAM, dead2: 'Floor 2 sensor dead' },
  drive: { trip: 'Drive fault (overcurrent)' },
  oven: { burnt: 'Heater element burnt out', dooropen: 'Door left open (loses heat)' },
  axis: { stall: 'Stalled (will not move)' },
  press: { lcdead: 'Light curtain failed (reads blocked)' },
};
