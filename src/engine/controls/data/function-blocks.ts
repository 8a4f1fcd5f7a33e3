// The FUNCTION_BLOCK text, and the parse of a text sheet, which is either such a block or a routine.
import { blankComments, parseST, type Statement, type StParseResult, tagsOf } from '../../plcst';
import { newSTSheet, sheetsOf } from '../project';
import type { FunctionBlockDef } from '../tags/state';
import type { ControlProject, StSheet } from '../types';
import { bare, declarationOf, isBaseType, startValue } from './declarations';
import { hasMemory } from './environment';

/**
 * Turns a text sheet into a program, and a block's text into a definition: its variables, its
 * parsed body and the names its body remembers by. stProgram caches the parse for each sheet, and
 * parseSheet sends text that begins with FUNCTION_BLOCK to parseFB and the rest straight to
 * parseST. parseFB stops at the first mistake and answers with it. fbDefs gathers the working
 * blocks of a project through the same cache.
 */
type Direction = FunctionBlockDef['vars'][number]['dir'];

/**
 * VAR_IN_OUT counts as a plain input, so nothing is written back to the caller unless the call
 * binds an output.
 */
const LISTS = new Map<string, Direction>([
  ['VAR_INPUT', 'in'],
  ['VAR_IN_OUT', 'in'],
  ['VAR_OUTPUT', 'out'],
  ['VAR', 'local'],
]);
const NO_HEAD = 'Start with  FUNCTION_BLOCK name';

const failed = (error: string, line: number): FunctionBlockDef => ({
  ok: false,
  error,
  line,
  name: '',
  vars: [],
  ast: [],
  blocks: new Set(),
});

/** Answers the line's mistake, if it has one. */
function declare(vars: FunctionBlockDef['vars'], line: string, dir: Direction): string | undefined {
  const declaration = declarationOf(line);
  if (!declaration) return 'Write it as  NAME : TYPE  (for example  START : BOOL)';
  const { names, type, value } = declaration;
  if (!isBaseType(type)) return `${type} is not a type: use BOOL, INT, DINT, REAL or STRING here`;
  for (const n of names) {
    if (vars.some(variable => variable.n === n)) return `${n} is listed twice`;
    // The order of declaration is kept and matters: callFB answers with the first variable whose
    // direction is 'out'.
    vars.push({ n, t: type, init: startValue(type, value), dir });
  }
}

function withBody(name: string, vars: FunctionBlockDef['vars'], text: string): FunctionBlockDef {
  const body = parseST(text);
  // Name and variables survive a mistake in the body, although the block does not count as
  // working.
  if (!body.ok) return { ...failed(body.error, body.line), name, vars };
  // The first arguments of calls with a memory, such as EDGE in R_TRIG(EDGE, START). fbEnv puts
  // the instance before these names, giving PUMP1__EDGE, so that two instances do not share one
  // memory.
  const memories = tagsOf(body.ast).flatMap(use =>
    'call' in use && use.first && hasMemory(use.call) ? [use.first] : [],
  );
  return { ok: true, name, vars, ast: body.ast, blocks: new Set(memories) };
}

export function parseFB(code: string): FunctionBlockDef {
  const lines = blankComments(code).split('\n');
  // The first line that is not blank; findIndex gives -1 when there is none, and 0 then keeps
  // `lines[head]` defined.
  const head = Math.max(0, lines.findIndex(bare));
  const name = /^FUNCTION_BLOCK\s+([A-Z_]\w*)$/.exec(bare(lines[head]).toUpperCase())?.[1];
  if (!name) return failed(NO_HEAD, head + 1);
  if (isBaseType(name)) return failed(`${name} is a built-in type; pick another name`, head + 1);
  const vars: FunctionBlockDef['vars'] = [];
  // Lines that are not the body's stay empty, so that its mistakes carry the sheet's line numbers.
  const body = lines.map(() => '');
  let open: Direction | undefined;
  for (let i = head + 1; i < lines.length; i++) {
    const word = bare(lines[i]).toUpperCase();
    let mistake: string | undefined;
    // The first END_FUNCTION_BLOCK ends the reading, so notes below it are never parsed.
    if (word === 'END_FUNCTION_BLOCK')
      return open
        ? failed('A VAR list is missing its END_VAR', i + 1)
        : withBody(name, vars, body.slice(0, i + 1).join('\n'));
    if (LISTS.has(word)) {
      if (open) mistake = 'Finish the list above with END_VAR first';
      // Set even after a mistake, which does no harm because the check below returns before the
      // next line.
      open = LISTS.get(word);
    } else if (word === 'END_VAR') {
      if (!open) mistake = 'END_VAR without a VAR list above it';
      open = undefined;
    } else if (!open) body[i] = lines[i];
    else if (word) mistake = declare(vars, bare(lines[i]), open);
    if (mistake) return failed(mistake, i + 1);
  }
  return failed('The block has no END_FUNCTION_BLOCK', lines.length);
}

export type StProgram = StParseResult<Statement[]> & { fb?: FunctionBlockDef };

function parseSheet(code: string): StProgram {
  // Comments are blanked first, so a block may have notes above its head.
  if (!/^\s*FUNCTION_BLOCK\b/i.test(blankComments(code))) return parseST(code);
  const fb = parseFB(code);
  // A failed block is passed along too, so whoever uses `fb` has to look at its `ok` as well.
  return fb.ok ? { ok: true, ast: fb.ast, fb } : { ok: false, error: fb.error!, line: fb.line!, fb };
}

/**
 * Keyed by the sheet object, so an entry can go when its sheet does. The code is kept beside the
 * program because a sheet may be edited in place.
 */
const stCache = new WeakMap<object, { code: string; program: StProgram }>();

export function stProgram(sheet: { code: string }): StProgram {
  if (stCache.get(sheet)?.code !== sheet.code)
    stCache.set(sheet, { code: sheet.code, program: parseSheet(sheet.code) });
  return stCache.get(sheet)!.program;
}

/** Of two blocks with one name, the first counts. */
export function fbDefs(project: ControlProject): Map<string, FunctionBlockDef> {
  const defs = new Map<string, FunctionBlockDef>();
  for (const sheet of sheetsOf(project, 'st')) {
    const { fb } = stProgram(sheet);
    // Only working blocks compete for a name: if the first sheet of a name is broken, a later
    // working one takes its place.
    if (fb?.ok && !defs.has(fb.name)) defs.set(fb.name, fb);
  }
  return defs;
}

/** A sheet with a working block to change, under a name that the project does not use yet. */
export function newFbSheet(project: ControlProject): StSheet {
  const taken = fbDefs(project);
  let name = 'MY_BLOCK';
  // With MY_BLOCK and MY_BLOCK2 taken, this ends at MY_BLOCK3.
  for (let n = 2; taken.has(name); n++) name = `MY_BLOCK${n}`;
  const code = `FUNCTION_BLOCK ${name}
VAR_INPUT
  START, STOP : BOOL;
END_VAR
VAR_OUTPUT
  RUN : BOOL;
END_VAR
VAR
  STARTS : INT;
END_VAR
// The logic. These names belong to each copy of the block, so two pumps do not mix.
IF R_TRIG(EDGE, START) THEN STARTS := STARTS + 1; END_IF;
IF START THEN RUN := TRUE; END_IF;
IF STOP THEN RUN := FALSE; END_IF;
END_FUNCTION_BLOCK

// To use it:
//  1. Sheet > Data Types & Variables, add a line in VAR:    PUMP1 : ${name};
//  2. In a Structured Text routine:    PUMP1(START := PB1, STOP := PB2);
//     or in ladder: coils on PUMP1.START and PUMP1.STOP, then a Call Block instruction with PUMP1
//  3. Read PUMP1.RUN anywhere, like any tag.
`;
  return { ...newSTSheet(), name, code };
}
