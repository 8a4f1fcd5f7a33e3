// The Data Types & Variables text. Every mistake is collected, and every good line takes effect.
import { blankComments, clip, type Value } from '../../plcst';
import { isSystem } from '../tags/refs';
import type { BaseType, FunctionBlockDef, Member } from '../tags/state';

/**
 * Reads the text line by line into types, variables and errors. parseData tracks the one block
 * that is open and hands each declaration to addMembers or addVariables, which both take starting
 * values from startValue. A mistake is noted with the current line and reading goes on, so the
 * result is usable even when it has errors. A variable's type is looked up while its line is read,
 * so the TYPE has to come first. Names are upper-cased on the way in, which makes lookups ignore
 * case.
 */
export const BASE_TYPES: Record<BaseType, Value> = { BOOL: false, INT: 0, DINT: 0, REAL: 0, STRING: '' };
export const isBaseType = (name: string): name is BaseType => Object.hasOwn(BASE_TYPES, name);

export interface DataDeclarations {
  types: Map<string, Member[]>;
  vars: Map<string, { t: string; init?: Value; fb?: boolean }>;
  errors: { line: number; msg: string }[];
  blocks: Map<string, FunctionBlockDef>;
}

export const CT_DATA_START = `(* A TYPE is a pattern. A VAR makes real tags from it:  PUMP1.RUN, PUMP1.SPEED ... *)
TYPE MOTOR
  RUN   : BOOL;
  SPEED : REAL := 50;
  NAME  : STRING := 'Pump';
END_TYPE

VAR
  PUMP1, PUMP2 : MOTOR;
  MESSAGE      : STRING := 'Ready';
END_VAR
`;

/** A line without its blanks and its closing ";". */
export const bare = (line: string): string => line.trim().replace(/;$/, '').trimEnd();

interface Declaration {
  names: string[];
  type: string;
  value?: string;
}

/** "A, B : TYPE := value". */
export function declarationOf(line: string): Declaration | null {
  // "Speed, Rpm : real := 50" gives the names SPEED and RPM, the type REAL and the value "50". The
  // value keeps its case because it may be quoted text. Lines have to go through `bare` first, or
  // a closing ";" spoils the match or ends up in the value.
  const found = /^([a-z_]\w*(?:\s*,\s*[a-z_]\w*)*)\s*:\s*([a-z_]\w*)(?:\s*:=\s*(.+))?$/i.exec(line);
  return (
    found && { names: found[1].toUpperCase().split(/\s*,\s*/), type: found[2].toUpperCase(), value: found[3] }
  );
}

/**
 * Without `complain`, as function blocks call it, an unreadable value falls back to the type's
 * default in silence, and text is taken even without quotes. Whole-number types drop the fraction,
 * so 7.9 becomes 7 and -7.9 becomes -7.
 */
export function startValue(
  type: BaseType,
  text: string | undefined,
  complain?: (msg: string) => void,
): Value {
  if (text === undefined) return BASE_TYPES[type];
  if (type === 'BOOL') {
    if (/^(TRUE|1)$/i.test(text)) return true;
    if (!/^(FALSE|0)$/i.test(text)) complain?.(`A BOOL starts as TRUE or FALSE, not ${text}`);
  } else if (type === 'STRING') {
    if (/^'.*'$/.test(text) || !complain) return clip(text.replace(/^'|'$/g, '').replaceAll("''", "'"));
    complain("Text goes in single quotes, like 'Ready'");
  } else if (Number.isFinite(Number(text))) return type === 'REAL' ? Number(text) : Math.trunc(Number(text));
  else complain?.(`${text} is not a number`);
  // Reached by a BOOL that is FALSE or 0, and by values that could not be read, so the name still
  // gets a value of its own type.
  return BASE_TYPES[type];
}

function addMembers(
  members: Member[],
  { names, type, value }: Declaration,
  data: DataDeclarations,
  complain: (msg: string) => void,
): void {
  if (!isBaseType(type)) {
    complain(
      data.types.has(type)
        ? 'A type inside a type is not supported: use BOOL, INT, DINT, REAL or STRING here'
        : `${type} is not a type: use BOOL, INT, DINT, REAL or STRING`,
    );
    return;
  }
  for (const n of names) {
    // The first member of a name stays, and the other names on the line are still added.
    if (members.some(member => member.n === n)) complain(`${n} is in this type twice`);
    else members.push({ n, t: type, init: startValue(type, value, complain) });
  }
}

function addVariables(
  { names, type, value }: Declaration,
  { types, vars, blocks }: DataDeclarations,
  complain: (msg: string) => void,
): void {
  if (!isBaseType(type) && !types.has(type) && !blocks.has(type)) {
    const listed = (label: string, known: Map<string, unknown>) =>
      known.size ? `; ${label}: ${[...known.keys()].join(', ')}` : '';
    complain(
      `${type} is not a type. Built-in: BOOL, INT, DINT, REAL, STRING${listed('yours', types)}${listed('function blocks', blocks)}. A TYPE must be written above the VAR that uses it.`,
    );
    return;
  }
  for (const name of names) {
    // The order decides: a name that is both a block and a TYPE makes an instance, and instances
    // carry no starting value here.
    if (isSystem(name)) complain(`${name} is a system tag; pick another name`);
    else if (vars.has(name)) complain(`${name} is declared twice`);
    else if (blocks.has(type)) vars.set(name, { t: type, fb: true });
    else if (isBaseType(type)) vars.set(name, { t: type, init: startValue(type, value, complain) });
    else {
      // Entered before the complaint, so the variable exists even when its starting value is
      // refused.
      vars.set(name, { t: type });
      if (value)
        complain('A structure cannot be given a starting value here; give each member one in its TYPE');
    }
  }
}

export function parseData(text: string, blocks = new Map<string, FunctionBlockDef>()): DataDeclarations {
  const data: DataDeclarations = { types: new Map(), vars: new Map(), errors: [], blocks };
  /** The members of the open TYPE, or the open VAR list. */
  let open: Member[] | 'VAR' | null = null;
  let line = 0;
  const complain = (msg: string) => void data.errors.push({ line, msg });
  for (const written of blankComments(text).split('\n').map(bare)) {
    // Counted before blank lines are skipped, so that `complain`, which reads `line` when it is
    // called, names the line as written.
    line++;
    const word = written.toUpperCase();
    if (!word || word === 'STRUCT' || word === 'END_STRUCT') continue;
    // Accepts "TYPE MOTOR", "TYPE MOTOR :" and "TYPE MOTOR : STRUCT" alike.
    const type = /^TYPE\s+([A-Z_]\w*)(?:\s*:)?(?:\s*\bSTRUCT)?$/.exec(word)?.[1];
    const declaration = declarationOf(written);
    if (type) {
      if (open)
        complain(
          open === 'VAR'
            ? 'Finish the VAR list above first (END_VAR)'
            : 'Finish the type above first (END_TYPE)',
        );
      if (isBaseType(type)) complain(`${type} is a built-in type; pick another name`);
      else if (data.types.has(type)) complain(`The type ${type} is defined twice`);
      // The same array is both the open block and the map's entry, so members pushed later appear
      // in the type. Under a built-in name it stays out of the map: its members are still checked
      // but define nothing. A second TYPE of one name replaces the first.
      open = [];
      if (!isBaseType(type)) data.types.set(type, open);
    } else if (word === 'END_TYPE') {
      if (!Array.isArray(open)) complain('END_TYPE without a TYPE above it');
      else if (!open.length) complain('This type has nothing in it');
      open = null;
    } else if (word === 'VAR') {
      if (open) complain('Finish the block above first');
      open = 'VAR';
    } else if (word === 'END_VAR') {
      if (open !== 'VAR') complain('END_VAR without a VAR above it');
      open = null;
    } else if (!declaration)
      complain(
        open
          ? 'Write it as  NAME : TYPE  (for example  SPEED : REAL)'
          : 'Start with TYPE name … END_TYPE or VAR … END_VAR',
      );
    else if (!open) complain('This line is outside a TYPE … END_TYPE or VAR … END_VAR block');
    else if (open === 'VAR') addVariables(declaration, data, complain);
    else addMembers(open, declaration, data, complain);
  }
  // `line` still holds the last line here, so a missing end is reported there.
  if (open) complain(open === 'VAR' ? 'The VAR list has no END_VAR' : 'The last TYPE has no END_TYPE');
  return data;
}
