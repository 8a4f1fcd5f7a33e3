/*
 * Checks that a device keeps its identity whatever it is called, across ladder, diagram, text,
 * machine, and export and import. The tests build small projects, scan them with chosen buttons
 * pressed and compare the bits, and several also compare the messages of the project check. A name
 * that a text cannot spell has a form, such as _1M for 1M, and both must lead to the same tag. The
 * last two tests draw names and programs from seeded dice, so a failure comes back on each run.
 */
import { expect, test } from 'vitest';
import { dice } from '../../../base/dice.test-kit';
import { newBlock, newFbdSheet } from '../../fbd';
import { newMachine, newPart, runningState, stateOf, stepMachines } from '../../machine';
import { wireList, wiringIssues } from '../../panel';
import { withMotors } from '../../panel/panels.test-kit';
import { importL5X, toST, writeL5X } from '../../plcconv';
import {
  ANY_NAMES,
  analyze,
  type ControlProject,
  checkProject,
  deviceProblem,
  ladders,
  namesOf,
  newProject,
  TagNames,
  tagList,
} from '..';
import { ladder, projectOf, running, text } from '../ladders.test-kit';

/** From every tag of one pin to one of another: Y0 := A. */
function diagram(from: string, to: string) {
  const sheet = newFbdSheet();
  // The ids are fixed because the wire below refers to the blocks by them.
  sheet.blocks = [
    { ...newBlock('in', 0, 0), id: 'a', tag: from },
    { ...newBlock('out', 300, 0), id: 'b', tag: to },
  ];
  sheet.wires = [{ id: 'w', a: 'a', o: 0, b: 'b', i: 0 }];
  return sheet;
}

/**
 * Keeps the order in which the issues are found, so the comparisons check that too.
 */
const issues = (project: ControlProject) => analyze(project).issues.map(({ msg }) => msg);

// Between them the names begin with a digit, hold a sign, a space, a point, a slash or an umlaut,
// or read as a keyword or a plain number.
test.each([
  '1M',
  '2CR',
  'M-1',
  'K 1',
  'P-101',
  'E-STOP',
  'FÜLLSTAND',
  'JOG+',
  'TO',
  '101',
  'I:1/0',
  'K4.34',
  'M1.FWD',
])('a relay called %s is the same tag on every sheet', name => {
  // The form comes from a project with nothing but the coil, and must still fit in the larger
  // project below, where the second diagram and the text use it.
  const form = namesOf(projectOf(ladder({ '0:7': { type: 'coil', tag: name } }))).formOf(name);
  const machine = newMachine(1, '');
  const motor = newPart('motor', { run: name, ol: '' });
  machine.parts = [motor];
  // The coil is written in one place and read in five: by a contact, by a diagram under its name,
  // by another under its form, by the text and by the motor.
  const project = projectOf(
    ladder({
      '0:0': 'pbno GO',
      '0:7': { type: 'coil', tag: name },
      '1:0': { type: 'no', tag: name },
      '1:7': 'light PL1',
    }),
    diagram(name, 'D1'),
    diagram(form, 'D2'),
    text(`T1 := ${form};`),
    machine,
  );
  const sim = running(project);
  // One scan is expected to carry GO through to all readers; the motor is then moved on by 50 ms
  // with the same state.
  sim.scan({ GO: true });
  stepMachines(project, sim.st, 50);
  expect(['PL1', 'D1', 'D2', 'T1', name].map(tag => sim.bit(tag))).toEqual(Array(5).fill(true));
  expect(stateOf(runningState(sim.st, machine), motor).on).toBe(true);
  expect(issues(project)).toEqual([]);
  // The form must not show up as a tag of its own: only the real name is listed, beside the five
  // others.
  expect(
    tagList(project)
      .map(tag => tag.name)
      .sort(),
  ).toEqual(['D1', 'D2', 'GO', 'PL1', 'T1', name].sort());
});

test('names that differ are different tags, and Check names those that look alike', () => {
  // Turning each sign into an underscore would make one tag of each pair, so these names need
  // forms that differ.
  const coils = ['JOG+', 'JOG-', 'P-101', 'P_101'];
  const sheet = ladder(
    Object.fromEntries(
      coils.flatMap((tag, r) => [
        [`${r}:0`, `pbno B${r}`],
        [`${r}:7`, { type: 'coil', tag }],
      ]),
    ),
  );
  const project = projectOf(sheet, diagram('P_101', 'D'), diagram('JOG_', 'E'));
  const sim = running(project);
  // Presses one button at a time. The numbers say which button each tag must follow: D reads P_101
  // and follows button 3, not P-101 with button 2, and E has -1 because JOG_ names neither relay
  // and stays off.
  coils.forEach((_, on) => {
    sim.scan(Object.fromEntries(coils.map((_, r) => [`B${r}`, r === on])));
    expect([...coils, 'D', 'E'].map(tag => sim.bit(tag))).toEqual([0, 1, 2, 3, 3, -1].map(r => r === on));
  });
  expect(issues(project)).toEqual([
    'P-101 and P_101 are different tags, but look alike: rename one of them',
    'FBD 1: JOG_ could be JOG+ or JOG-, and is neither: write JOG_PLUS or JOG_MINUS',
  ]);
});

test('a P_101 that worked beside a P-101 in an old project stays a tag of its own', () => {
  // Taking out apart leaves a project as it was stored before that field was known to it; it is
  // put back for the second run.
  const { apart, ...old } = projectOf(
    ladder({ '0:0': 'pbno A', '0:7': { type: 'coil', tag: 'P-101' } }),
    text('P_101 := NOT A;'),
    diagram('P_101', 'LAMP'),
  );
  const sims = [old, { ...old, apart }].map(project => running(checkProject(project)!.project));
  for (const sim of sims) sim.scan();
  // A is not pressed, so the coil leaves P-101 off while the text computes true. Without apart the
  // text writes a separate P_101, and only the lamp comes on; with it P_101 means P-101, and both
  // are on.
  expect(sims.map(sim => [sim.bit('P-101'), sim.bit('LAMP')])).toEqual([
    [false, true],
    [true, true],
  ]);
  expect(issues(checkProject(old)!.project)).toEqual([expect.stringContaining('look alike')]);
});

test('a device name in a text that reads it as a subtraction is named', () => {
  // PB-2 also stands in the comment of the text, which must not add a second message.
  const project = projectOf(ladder({ '0:0': 'pbno PB-2', '0:7': 'light PL1' }), text('X := PB-2; // PB-2'));
  expect(issues(project)).toEqual(['ST 1: PB-2 is a subtraction there; the device is called PB_2']);
});

test('a text that counts in a system tag is named', () => {
  // Reading S.SCAN and CLK.HOUR is allowed, so only the use of S as a counter is reported.
  expect(issues(projectOf(text('S := S + 1; N := S.SCAN + CLK.HOUR;')))).toEqual([
    'ST 1: S is a system tag and keeps no value: pick another name',
  ]);
});

test('N7.3 is a bit of N7, unless an input device is called so', () => {
  // The value 8 has only bit 3 set, so a contact on N7.3 is closed when it reads the number. The
  // second project adds a pushbutton of that name, and the contact then follows the button, which
  // is up at first.
  const cells = { '0:0': 'no N7.3', '0:7': 'coil A', '1:0': 'no TR1.DN', '1:7': 'coil B' };
  const [bits, inputs] = [cells, { ...cells, '2:0': 'pbno N7.3' }].map(more =>
    running(projectOf(text('N7 := 8;'), ladder(more))),
  );
  bits.scan();
  inputs.scan();
  expect([bits.bit('A'), inputs.bit('A')]).toEqual([true, false]);
  inputs.scan({ 'N7.3': true });
  expect(inputs.bit('A')).toBe(true);
});

test('devices with a point in their names are devices of their own, or are refused', () => {
  const outputs = [
    'tcoil K4',
    'tcoil K4.3',
    'coil K4.2',
    'coil K4.34',
    'ctu K4.5',
    'mcoil K1',
    'mcoil K1.FWD',
  ];
  // Each contact belongs to the output at the same place in the list above. K4.5.CU shows that a
  // member is still found behind a name that has a point itself.
  const contacts = ['tono K4', 'tono K4.3', 'no K4.2', 'no K4.34', 'no K4.5.CU', 'no K1', 'no K1.FWD'];
  // Output r is on rung 2r and its contact on rung 2r + 1, so the seven pairs fill rungs 0 to 13
  // of the 20.
  const rungs = outputs.flatMap((output, r) => [
    [`${2 * r}:0`, `pbno PB${r}`],
    [`${2 * r}:7`, output],
    [`${2 * r + 1}:0`, contacts[r]],
    [`${2 * r + 1}:7`, `light PL${r}`],
  ]);
  const project = projectOf(ladder(Object.fromEntries(rungs), '', { rows: 20 }));
  for (const on of outputs.keys()) {
    // A new run for each button keeps timers and counts of the one before out of the result.
    const sim = running(project);
    // The repeated scans give the timed contacts of K4 and K4.3 time to close.
    for (let n = 0; n < 30; n++) sim.scan({ [`PB${on}`]: true });
    expect(outputs.map((_, r) => sim.bit(`PL${r}`))).toEqual(outputs.map((_, r) => r === on));
  }
  const refused = (type: string, tag: string) =>
    deviceProblem({ ...project, dataText: 'VAR\nW : DINT;\nEND_VAR' }, { type, tag });
  expect(refused('coil', 'K1.EN')).toBe('K1.EN is a value of K1: the device needs a name of its own');
  expect(refused('coil', 'W.40')).toBe('W is a number, and has the bits 0 to 31');
  // Accepted are a reset of a counter's own value, a contact that reads a timer's value, and a bit
  // of W within 0 to 31.
  expect([refused('otu', 'K4.5.OV'), refused('no', 'K4.DN'), refused('coil', 'W.4')]).toEqual(
    Array(3).fill(undefined),
  );
});

test('a reverser of 1M and 2M-R is the same on every sheet and list, and after an export and import', () => {
  const project = withMotors({ kind: 'rev', starter: '1M', starter2: '2M-R', ol: '1OL' });
  project.sheets.push(diagram('1M', 'FORWARD'), diagram('2M-R', 'REVERSE'));
  expect([issues(project), wiringIssues(project)]).toEqual([[], []]);
  expect(wireList(project).map(({ from, to }) => `${from} ${to}`)).toContain('2M-R:12 1M:A1');
  const file = writeL5X(project);
  expect(file.renamed).toEqual([
    '1OL is called _1OL here',
    '1M is called _1M here',
    '2M-R is called _2M_R here',
  ]);
  const back = importL5X(file.text, newProject());
  expect(back).toMatchObject({ skipped: 0 });
  // An empty text means that nothing is pressed, which shows whether a starter holds itself in.
  // The third press tries to reverse while 1M is in and must do nothing; PB1 has to drop 1M before
  // PB3 can pull in 2M-R, and 1OL drops that in turn.
  const presses = ['PB2', '', 'PB3', 'PB1', 'PB3', '', '1OL', 'PB2'];
  const [here, there] = [project, projectOf(...back.sheets)].map(each => {
    const sim = running(each);
    return presses.map(pressed => {
      // Two scans for each press let a change low in the ladder reach the rungs above it before
      // the starters are read.
      for (let n = 0; n < 2; n++)
        sim.scan(Object.fromEntries(['PB1', 'PB2', 'PB3', '1OL'].map(tag => [tag, tag === pressed])));
      return ['1M', '2M-R'].filter(sim.bit).join();
    });
  });
  // The imported project is asked for the same names, 1M and 2M-R, so the import has to bring back
  // what the export renamed.
  expect(here).toEqual(['1M', '1M', '1M', '', '2M-R', '2M-R', '', '1M']);
  expect(there).toEqual(here);
  const sim = running(project);
  sim.scan({ PB2: true });
  expect([sim.bit('FORWARD'), sim.bit('REVERSE')]).toEqual([true, false]);
  const [sheet] = ladders(project);
  expect(toST(project, sheet).text).toContain('_1M := NOT PB1 AND NOT _1OL AND (PB2 OR _1M) AND NOT _2M_R;');
});

test('each name has a form of its own, by which it is found', () => {
  const { below, pick } = dice(3);
  for (let round = 0; round < 300; round++) {
    // Names have one to four characters before trimming. The filter drops those that are empty or
    // not read as one plain name, such as a name and a member with a point between them.
    const own = Array.from({ length: 12 }, () =>
      Array.from({ length: 1 + below(4) }, () => pick([...'AaB1_-+ /.Ü']))
        .join('')
        .trim(),
    ).filter(name => ANY_NAMES.refOf(name)?.b === name);
    const names = new TagNames({ own, whole: [], others: [] });
    // Repeated names are taken once, as they would rightly share a form and spoil the count.
    const forms = [...new Set(own)].map(name => names.formOf(name));
    expect(new Set(forms).size).toBe(forms.length);
    for (const form of forms) {
      expect(form).toMatch(/^[A-Z_][A-Z0-9_]*$/);
      // A made-up form has no double underscore and does not end in one, except for a lone
      // underscore; a name that is its own form may have either.
      if (!own.includes(form)) expect(form).not.toMatch(/__|._$/);
    }
    expect(forms.map(form => names.refOf(form)?.b)).toEqual([...new Set(own)]);
  }
});

/**
 * The order and the count matter: the code below takes places 0 to 7 as buttons and 8 to 11 as
 * relays. Several names are close rivals for a form, such as P-101 and P 101.
 */
const ODD = [
  'P-101',
  '1M',
  'K 1',
  'JOG+',
  'JOG-',
  'E-STOP',
  'FÜLLSTAND',
  'I0.0',
  '2CR',
  'P 101',
  'TO',
  '101',
];

/** A program on ladder, diagram and text, whose tags are called as `nameOf` and, in texts, `formOf` say. */
function randomProject(seed: number, nameOf: (i: number) => string, formOf: (name: string) => string) {
  // The dice choose places in the list, never names, so one seed gives the same program under any
  // naming.
  const { below, pick } = dice(seed);
  const cells: Parameters<typeof ladder>[0] = {};
  const anyName = () => nameOf(below(ODD.length));
  for (let i = 0; i < ODD.length; i++) {
    // The first eight are pushbuttons, the others relays.
    for (const c of [0, 1]) cells[`${i}:${c}`] = { type: pick(['no', 'nc']), tag: anyName() };
    // Twelve rungs share eight buttons, so rungs 8 to 11 use buttons 0 to 3 again, and each of the
    // four relays is driven by three rungs.
    cells[`${i}:2`] = { type: 'pbno', tag: nameOf(i % 8) };
    cells[`${i}:7`] = { type: pick(['coil', 'otl', 'otu', 'tgl']), tag: nameOf(8 + (i % 4)) };
  }
  // The text may read any two devices but writes only the first relay, so it never writes over a
  // button.
  const [a, b, c] = [formOf(anyName()), formOf(anyName()), formOf(nameOf(8))];
  return projectOf(
    ladder(cells),
    diagram(anyName(), 'D'),
    text(`T := ${a} AND NOT ${b}; IF T THEN ${c} := D; END_IF;`),
  );
}

test('200 programs do the same whatever their devices are called', () => {
  const plain = (i: number) => `X${i}`;
  for (let seed = 1; seed <= 200; seed++) {
    // The forms are needed before a text can be written with them, so the program is built once
    // just to collect its names.
    const names = namesOf(
      randomProject(
        seed,
        i => ODD[i],
        name => name,
      ),
    );
    const history = (nameOf: (i: number) => string, formOf: (name: string) => string) => {
      // Fresh dice from the same seed press the same buttons in both histories.
      const [sim, { below }] = [running(randomProject(seed, nameOf, formOf)), dice(seed)];
      return Array.from({ length: 20 }, () => {
        sim.scan(Object.fromEntries(ODD.slice(0, 8).map((_, i) => [nameOf(i), !below(2)])));
        // Each scan becomes 14 digits, one for each of the twelve devices and then D and T, which
        // makes two runs easy to compare.
        return [...ODD.map((_, i) => nameOf(i)), 'D', 'T'].map(tag => +sim.bit(tag)).join('');
      });
    };
    // The seed goes along as the message, so the program that failed can be built again.
    expect(
      history(
        i => ODD[i],
        name => names.formOf(name),
      ),
      `${seed}`,
    ).toEqual(history(plain, name => name));
  }
});
