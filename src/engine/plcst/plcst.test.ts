import { expect, test } from 'vitest';
import { envOf, getNum, newSimState } from '../controls';
import { evalNode, parseExpr, parseST, runST, type TagEnv } from '.';

function run(code: string) {
  const [st, program] = [newSimState(), parseST(code)];
  return { st, result: program.ok ? runST(program.ast, envOf(st, 50)) : program };
}

test.each([
  ['2 ** 3 ** 2', 512],
  ['-2 ** 2', 4],
  ['1 + 2 * 3 - 7 / 2', 3.5],
  ['-7 MOD 3 + 7 / 0', -1],
  ['16#FF + 2#1010_1010 + 1.5E3', 1925],
  ['(5 AND 3) + (6 XOR 3) + NOT 0', 5],
  ['TRUE XOR 1', false],
  ['FALSE AND NOPE(1)', false],
  ['TRUE OR FALSE AND FALSE', true],
  ["'It''s ' + 3.14159", "It's 3.1416"],
  ["'10.0' = 10", false],
  ["'5' - 2", 3],
  ['ROUND(-2.5) + SQR(16) + LN(0)', 2],
  ["MID('ABCDE', 2, 0) + RIGHT('ABCDE', 0) + REPLACE('ABCDE', 'xy', 2, 2)", 'ABAxyDE'],
  ['LIMIT(50, 7, 10) + SEL(0, 1, 2)', 11],
])('%s is %s', (formula, value) => {
  const parsed = parseExpr(formula);
  expect(parsed.ok && evalNode(parsed.ast, envOf(newSimState(), 50))).toBe(value);
});

test.each([
  ['for i:=1 to 9 do if i = 3 then exit; end_if; end_for N := 1; RETURN; N := 2;', { N: 1, I: 3 }],
  ['I := -7; CASE I OF 1, 2: N := 1; -10..-5: N := 2; -7: N := 3; ELSE N := 4; END_CASE;', { N: 2 }],
  ['N := 2E+3 * 5e-1;', { N: 1000 }],
  ['REPEAT N := N + 1; D[N + 0.5].1 := TRUE; UNTIL N >= 3 END_REPEAT;', { N: 3, 'D[3]': 2 }],
])('%s', (code, values) => {
  const { st } = run(code);
  for (const [tag, value] of Object.entries(values)) expect(getNum(st, tag)).toBe(value);
});

test.each([
  ['\nWHILE TRUE DO END_WHILE;', 'This WHILE loop never ends', 2],
  ['(* a\nb *) X = 1;', 'Expected ":=" here, not "="', 2],
  ['X := 1', 'Expected ";" at the end of the line here (the program ended)', 1],
  ["X := 1;\nY := 'a'';", "This text never ends: add a closing '", 2],
  ['\n(* open\n', 'This comment never ends: add *)', 2],
  ['TON(T1, GO, T#5s);', 'Write T#5s in milliseconds, such as 5000', 1],
  ['X := 8#17;', '"#" is not something Structured Text understands', 1],
  ['X := 1;\nX := 3K;', '"3K" begins with a figure, which no name can do here. A tag 3K is written _3K', 2],
  ['END_IF;', 'A line cannot start with "END_IF"', 1],
  ['X := 1 +\n', 'Something is missing at the end', 2],
  ['X :=\nCONSTRUCTOR(1);', 'There is no function called CONSTRUCTOR', 2],
  [`X := ${'('.repeat(9999)}`, 'This is nested more than 200 levels deep', 1],
])('mistake %#', (code, error, line) => {
  expect(run(code).result).toEqual({ ok: false, error, line });
});

test('the budget is 20,000 steps', () => {
  expect(run('X := 1;'.repeat(20000)).result.ok).toBe(true);
  expect(run('X := 1;'.repeat(20001)).result.ok).toBe(false);
});

test('a FOR loop counts down past its end, in an environment of numbers alone', () => {
  const tags = new Map<string, number>();
  const env: TagEnv = {
    num: ref => tags.get(ref) ?? 0,
    setNum: (ref, value) => tags.set(ref, value),
    isBit: () => false,
    bit: () => false,
    setBit: () => undefined,
  };
  const program = parseST('S := 0; FOR I := 10 TO 1 BY -3 DO S := S * 10 + I; END_FOR;');
  if (program.ok) runST(program.ast, env);
  expect(Object.fromEntries(tags)).toEqual({ S: 10741, I: -2 });
});
