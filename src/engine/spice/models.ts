// Device parameters by part number. The first row whose pattern occurs in a part's value counts.

type Table<T> = [pattern: RegExp, parameters: T | ((found: RegExpExecArray) => T)][];

function pick<T extends object>(table: Table<T>, value: string, otherwise: T): T {
  for (const [pattern, parameters] of table) {
    const found = pattern.exec(value);
    if (found) return typeof parameters === 'function' ? parameters(found) : parameters;
  }
  return otherwise;
}

const SIGNAL_DIODE = { is: 2.52e-9, n: 1.752 };
const DIODES: Table<{ is: number; n: number }> = [
  [/4148|914/, SIGNAL_DIODE],
  [/400[1-7]|540[0-8]/, { is: 1.411e-8, n: 1.984 }],
  [/581[7-9]|582[0-2]|BAT\d|SS1[2-6]|schottky/i, { is: 3.17e-5, n: 1.373 }],
];

const LEDS: Table<{ is: number; n: number }> = [
  [/blue|white|uv|violet|pink/i, { is: 1e-18, n: 3.1 }],
  [/green|cyan/i, { is: 1e-20, n: 2 }],
  [/yellow|amber|orange/i, { is: 1e-19, n: 2 }],
  [/ir|infra/i, { is: 1e-14, n: 1.7 }],
];

const BJTS: Table<{ is: number; bf: number; br: number }> = [
  [/3904|2222|BC54[6-9]|BC33[78]/i, { is: 6.7e-15, bf: 200, br: 1 }],
  [/3906|2907|BC55[6-9]|BC32[78]/i, { is: 1.4e-15, bf: 180, br: 4 }],
  [/TIP12\d|darl/i, { is: 1e-14, bf: 1000, br: 1 }],
  [/TIP[34][12]|2N3055|BD13\d/i, { is: 1e-13, bf: 60, br: 2 }],
];

const FETS: Table<{ vt: number; k: number }> = [
  [/IRL[ZB\d]|AO34|SI23/i, { vt: 1.5, k: 13 }],
  [/IRF[Z\d]/i, { vt: 3.5, k: 8 }],
  [/2N700[02]|BS170|BSS138/i, { vt: 2.1, k: 0.14 }],
];

const lowDrop = (found: RegExpExecArray) => ({ v: Number(`${found[1]}.${found[2]}`), drop: 1.1 });
const REGS: Table<{ v: number; drop: number }> = [
  [/78L?(\d\d)/i, found => ({ v: Number(found[1]), drop: 2 })],
  [/1117\D*(\d)[.v]?(\d)/i, lowDrop],
  [/(?:LD|LM|MCP|AMS|AP)\d*\D?(\d)[.v](\d)/i, lowDrop],
  [/317/, { v: 1.25, drop: 2 }],
  [/(\d+(?:\.\d+)?)\s*v/i, found => ({ v: Number(found[1]), drop: 2 })],
];

/** Where the list has no row, the name of a fixed regulator mostly still tells: 78M09, LF33, MIC5219-3.3. */
const OTHER_REGS: Table<{ v: number; drop: number }> = [
  [/78\D{1,2}(\d\d)/, found => ({ v: Number(found[1]), drop: 2 })],
  [/(\d)[.v](\d)/i, lowDrop],
  [/LF(\d)(\d)/i, lowDrop],
];

export const diodeModel = (value: string) => pick(DIODES, value, SIGNAL_DIODE);
export const ledModel = (value: string) => pick(LEDS, value, { is: 1e-18, n: 2 });
export const bjtModel = (value: string) => pick(BJTS, value, { is: 1e-14, bf: 100, br: 1 });
export const fetModel = (value: string) => pick(FETS, value, { vt: 2, k: 1 });
export const regulatorModel = (value: string) => pick([...REGS, ...OTHER_REGS], value, { v: 5, drop: 2 });
export const isListedRegulator = (value: string): boolean => REGS.some(([pattern]) => pattern.test(value));

export const OPAMP2 = /358|2904|TL0[678]2|NE5532|LM833|MCP600?2|OPA2\d|TLC272|RC4558|AD822/i;
export const OPAMP1 = /741|TL0[678]1|NE5534|LM301|OP07|OPA1\d|MCP600?1|CA3140|LF35[16]|AD820/i;
