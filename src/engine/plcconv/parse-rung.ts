// Rung text to instructions and branches, and an instruction to a ladder device. Failures throw a reason.
import { defaultsFor, type LadderDevice, type Operand, typeOf } from '../controls';
import { isNumeric } from '../plcst';
import { isModulePoint } from './module-points';
import { operandOrder } from './operands';

/** `n` counts the instructions in reading order. */
export interface Instruction {
  mn: string;
  args: string[];
  n: number;
}
/** A branch is the list of its alternatives. */
export type RungItem = Instruction | RungItem[][];

const MAX_NESTING = 200;

export function parseRung(written: string): RungItem[] {
  const text = written.trim().replace(/;$/, '');
  let at = 0;
  let count = 0;
  const next = () => {
    while (/\s/.test(text[at] ?? '')) at++;
    return text[at];
  };
  const eat = (character: string) => next() === character && ++at;
  const unexpected = () => new Error(`unexpected "${text.slice(at, at + 12)}"`);
  const operands = () => {
    const args: string[] = [];
    for (let from = at, level = 0; at < text.length; at++) {
      const c = text[at];
      if (c === '(' || c === '[') level++;
      else if (level && (c === ')' || c === ']')) level--;
      else if (!level && (c === ',' || c === ')')) {
        args.push(text.slice(from, at).trim());
        from = at + 1;
        if (eat(')')) return args.length === 1 && !args[0] ? [] : args;
      }
    }
    throw new Error('an instruction is not closed');
  };
  const item = (depth: number): RungItem => {
    if (eat('[')) {
      if (depth >= MAX_NESTING)
        throw new Error(`its branches are nested more than ${MAX_NESTING} levels deep`);
      const alternatives = [sequence(depth + 1)];
      while (eat(',')) alternatives.push(sequence(depth + 1));
      if (!eat(']')) throw new Error('a branch is not closed');
      return alternatives;
    }
    const mn = /^[a-z_]\w*/i.exec(text.slice(at))?.[0];
    if (!mn) throw unexpected();
    at += mn.length;
    return { mn: mn.toUpperCase(), args: eat('(') ? operands() : [], n: count++ };
  };
  const sequence = (depth: number) => {
    const items: RungItem[] = [];
    while (next() && !',]'.includes(text[at])) items.push(item(depth));
    return items;
  };
  const items = sequence(0);
  if (next()) throw unexpected();
  return items;
}

export const instructionsIn = (items: RungItem[]): Instruction[] =>
  items.flatMap(item => (Array.isArray(item) ? item.flatMap(instructionsIn) : [item]));

const TYPE_OF = new Map([
  ...Object.entries({ XIC: 'no', XIO: 'nc', AFI: 'no', OTE: 'coil', TON: 'tcoil' }),
  ...Object.entries({ AND: 'band', OR: 'bor', XOR: 'bxor', NOT: 'bnot' }),
  ...`ONS EQU NEQ LES GRT LEQ GEQ LIM LBL OTL OTU TOF RTO CTU CTD RES ADD SUB MUL DIV MOD MOV CLR NEG ABS SQR CPT SCP
      BSL BSR FFL FFU LFL LFU COP FLL JSR JMP MCR`
    .split(/\s+/)
    .map(mn => [mn, mn.toLowerCase()] as const),
]);

export const isKnown = ({ mn }: Instruction): boolean => TYPE_OF.has(mn);
export const isOutput = ({ mn }: Instruction): boolean => typeOf(TYPE_OF.get(mn) ?? '').kind === 'out';

/**
 * A reference has one member at most: Local:1:I.Data.0 becomes LOCAL_1_I_DATA.0. Of a module only the bits of a number
 * are one: Drive:I.Active is DRIVE_I_ACTIVE. S:FS is the first scan.
 */
export const tagName = (text = ''): string =>
  text
    .trim()
    .toUpperCase()
    .replace(/^S:FS$/, 'S.FS')
    .replace(/\.(?!\d+$)/g, isModulePoint(text.trim()) ? '_' : '.')
    .replace(/[^\w.[\]]/g, '_')
    .replace(/\.(?=[\w.]*\.)/g, '_');

/** Timers, counters and controls are whole names here, also as members: Pump.StartTmr is the PUMP_STARTTMR of PUMP_STARTTMR.DN. */
const isRecord = (type: string): boolean => {
  const { box, hasTag } = typeOf(type);
  return type === 'res' || box === 'timer' || box === 'counter' || hasTag === 'Control';
};

function numOr(text = ''): Operand {
  if (text === '?' || isNumeric(text)) return Number(text) || 0;
  const [, base, digits] = /^(2|8|16)#([\da-f_]+)$/i.exec(text) ?? [];
  return base ? Number.parseInt(digits.replaceAll('_', ''), Number(base)) | 0 : tagName(text);
}

/** Here an array is one from its first element on. */
function arrayName(text = ''): string {
  const [, name] = /^(.+)\[0\]$/.exec(text) ?? [];
  if (!name) throw new Error(`${text || '?'} is no array from its element 0 on`);
  return tagName(name);
}

const formulaOf = (operands: string[]) =>
  operands
    .join(',')
    .toUpperCase()
    .replace(/\b[A-Z_][\w:.]*/g, tagName);

function fieldsOf(type: string, args: string[], presets: Map<string, number>): Partial<LadderDevice> {
  if (type === 'jsr') return { routine: args[0] ?? '' };
  const order = operandOrder(type) ?? ['tag'];
  const ownName = (text?: string) => (isRecord(type) ? tagName(text).replaceAll('.', '_') : tagName(text));
  const tag = ownName(args[order.indexOf('tag')]);
  const valueIn = (field: string, i: number) => {
    if (field === 'expr') return formulaOf(args.slice(i));
    if (field === 'preset') return isNumeric(args[i] ?? '') ? Number(args[i]) : presets.get(tag);
    if (field.endsWith('[0]')) return arrayName(args[i]);
    if (field === 'tag') return tag;
    return ['dest', 'label'].includes(field) ? tagName(args[i]) : numOr(args[i]);
  };
  const fields = order.flatMap((field, i) => {
    const value = field === '0' ? undefined : valueIn(field, i);
    // A timer has a usual preset, and an array no usual length.
    if (field === 'preset' && value === undefined && typeOf(type).box === 'gen')
      throw new Error('it does not say how long its array is');
    return value === undefined ? [] : [[field.replace('[0]', ''), value]];
  });
  return Object.fromEntries(fields);
}

/** `presets` are those of the file's tags. */
export function cellOf({ mn, args }: Instruction, presets = new Map<string, number>()): LadderDevice | null {
  const type = TYPE_OF.get(mn);
  if (!type) return null;
  return { type, tag: '', ...defaultsFor(type), ...fieldsOf(type, mn === 'AFI' ? ['S.OFF'] : args, presets) };
}
