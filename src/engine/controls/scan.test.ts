import { expect, test } from 'vitest';
import {
  getBit,
  getNum,
  isBitRef,
  newFbSheet,
  newProject,
  newSimState,
  parseData,
  setBit,
  setNum,
  TYPES,
} from '.';
import { ladder, projectOf, running, text } from './ladders.test-kit';

test('references reach bits of numbers, elements and members', () => {
  const st = newSimState();
  setNum(st, 'N', 7.9);
  setBit(st, 'N.1', false);
  setBit(st, 'Z.31', true);
  setNum(st, 'D[N]', 7);
  expect([getNum(st, 'N'), getNum(st, 'Z'), st.arrays.get('D')]).toEqual([
    5,
    -2147483648,
    [0, 0, 0, 0, 0, 7],
  ]);
  st.timers.set('T1', { pre: 0, acc: 0 });
  st.inputs.set('N', true);
  st.forces.set('N', false);
  expect([getBit(st, 'T1.CONSTRUCTOR'), getBit(st, 'N'), isBitRef(st, 'T9.DN')]).toEqual([
    false,
    false,
    true,
  ]);
});

test('the table has 24 inputs and 47 outputs', () => {
  expect(['in', 'out'].map(kind => Object.values(TYPES).filter(row => row.kind === kind).length)).toEqual([
    24, 47,
  ]);
});

test.each([
  [{ type: 'tof', preset: 1000 }, 'X.DN', `1${'0'.repeat(22)}`, `${'1'.repeat(20)}000`],
  [{ type: 'tcoil', preset: 150 }, 'X.DN', '1101111', '0000011'],
  [{ type: 'rto', preset: 150 }, 'X.DN', '10101000', '00001111'],
  [{ type: 'tp', preset: 150 }, 'X', '10100111110', '11100111000'],
  [{ type: 'fls', preset: 100 }, 'X', '1111110', '1001100'],
  [{ type: 'ctu', preset: 2 }, 'X.ACC', '1101011', '1112233'],
  [{ type: 'sqo', preset: 3 }, 'X.POS', '1010101', '1122331'],
  [{ type: 'tgl' }, 'X', '110101', '111001'],
  [{ type: 'srcoil', reset: 'S.ON' }, 'X', '011', '000'],
  [{ type: 'bsl', preset: 3 }, 'X.UL', '1010101', '0000001'],
  [{ type: 'band', a: -1, b: 5000000000, dest: 'N' }, 'N', '1', '705032704'],
  [{ type: 'div', a: 7, b: 2, dest: 'N' }, 'N', '01', '03'],
  [{ type: 'scp', a: 12 }, 'LEVEL', '1', '50'],
  [{ type: 'pid', sp: 10, kp: 2, ki: 2 }, 'CV', '110', '212222'],
])('%j', (device, tag, rung, expected) => {
  const sim = running(projectOf(ladder({ '0:0': 'no A', '0:7': { tag: 'X', ...device } })));
  expect(sim.trace('A', rung, tag)).toBe(expected);
});

test('two buttons switch one lamp, each once for every press', () => {
  const buttons = { '0:0': 'pbno A', '0:7': 'tgl LAMP', '1:0': 'pbno B', '1:7': 'tgl LAMP' };
  const sim = running(projectOf(ladder(buttons)));
  expect(sim.trace('A', '01110', 'LAMP') + sim.trace('B', '01110', 'LAMP')).toBe('0111110000');
});

test.each([
  ['ff', '0246'],
  ['lf', '0642'],
])('%sl and its unload share one control', (kind, order) => {
  const sim = running(
    projectOf(
      ladder({
        '0:0': 'no IN',
        '0:7': { type: `${kind}l`, tag: 'R', a: 'S.SCAN', preset: 3 },
        '1:0': 'no OUT',
        '1:7': `${kind}u R`,
      }),
    ),
  );
  sim.trace('IN', '001010101', 'N2');
  expect([...new Set(sim.trace('OUT', '01010101', 'N2'))].join('')).toBe(order);
});

test('power runs backwards through a contact, but not through a one-shot; edits count at once', () => {
  const sheet = ladder(
    { '0:0': 'no A', '0:1': 'no B', '0:7': 'coil Y0', '1:0': 'no D', '1:1': 'no E', '2:7': 'coil Y1' },
    '0:2 1:1',
  );
  const sim = running(projectOf(sheet));
  expect(sim.scan({ A: true, B: true, E: true }).power.get(sheet.id)).toContain('2:7');
  expect(sim.bit('Y1')).toBe(true);
  sheet.cells['1:1'].type = 'ons';
  sim.scan();
  expect(sim.bit('Y1')).toBe(false);
});

test('zones, jumps, calls and timed tasks', () => {
  const count = (dest: string) => ({ type: 'add', a: dest, b: 1, dest });
  const sim = running(
    projectOf(
      ladder({
        '0:0': 'no OFF',
        '0:7': 'mcr',
        '1:7': count('ZONE'),
        '2:7': 'mcr',
        '3:7': 'jmp',
        '4:7': count('SKIPPED'),
        '5:0': 'lbl',
        '5:7': { type: 'jsr', routine: 'Sub' },
      }),
      ladder({ '0:7': count('SUB') }, '', { name: 'Sub', routine: true }),
      ladder({ '0:7': count('TASK'), '1:7': 'rto T' }, '', { period: 200 }),
      ladder({ '0:0': 'lbl', '0:7': 'jmp' }, '', { name: 'Loop' }),
    ),
  );
  for (let n = 0; n < 6; n++) sim.scan();
  expect(['ZONE', 'SKIPPED', 'SUB', 'TASK', 'T.ACC'].map(sim.num)).toEqual([0, 0, 6, 2, 250]);
  expect(sim.st.fault).toMatch(/^Loop: a jump keeps looping back/);
});

test.each(['', '(* one\ntwo\nthree *)\n'])('each instance of a block has its own memory %j', top => {
  const block = newFbSheet(newProject());
  block.code = top + block.code;
  const project = projectOf(block, text('PUMP1(START := A, RUN => LAMP); PUMP2(START := TRUE); N := 7 / 2;'));
  const sim = running({ ...project, dataText: 'VAR\nPUMP1, PUMP2 : MY_BLOCK;\nN : INT;\nEND_VAR' });
  sim.trace('A', '1101011', 'A');
  expect(['PUMP1.STARTS', 'PUMP2.STARTS', 'LAMP', 'N'].map(sim.num)).toEqual([3, 1, 1, 3]);
});

test('a block that calls itself ends in a fault', () => {
  const sim = running({
    ...projectOf(text('FUNCTION_BLOCK B\n\nX();\nEND_FUNCTION_BLOCK'), text('X();')),
    dataText: 'VAR\nX : B\nEND_VAR',
  });
  sim.scan();
  expect(sim.st.fault).toBe(
    `ST 1, line 1: ${'in B (X), line 3: '.repeat(9)}Function blocks are calling each other in a circle`,
  );
  expect(sim.st.fbDepth).toBe(0);
});

test('a loop that calls a block is broken off, however short each call is', () => {
  const block = text(`FUNCTION_BLOCK B
VAR
  I : INT;
END_VAR
FOR I := 1 TO 5000 DO END_FOR;
END_FUNCTION_BLOCK`);
  const project = {
    ...projectOf(block, text('N := 0;\nWHILE TRUE DO N := N + 1; X(); END_WHILE;')),
    dataText: 'VAR\nX : B;\nEND_VAR',
  };
  const { scan, st, num } = running(project);
  scan();
  expect(st.fault).toBe(
    'ST 1, line 2: X did not finish its scan: it is called too often (a loop that never ends?)',
  );
  expect(num('N')).toBeLessThan(50);
});

test('the good lines of a data text count beside the bad ones', () => {
  const data = parseData("VAR\nURL : STRING := 'a//b'; // note\n(*\n*)S : INT\nF : BOOL := YES");
  expect(data.vars.get('URL')?.init).toBe('a//b');
  expect(data.errors.map(({ line, msg }) => `${line} ${msg}`)).toEqual([
    '4 S is a system tag; pick another name',
    '5 A BOOL starts as TRUE or FALSE, not YES',
    '5 The VAR list has no END_VAR',
  ]);
});
