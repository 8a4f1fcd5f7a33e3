// Programs run side by side with what they were converted to, on the same random inputs.
import { expect, test } from 'vitest';
import { dice } from '../../base/dice.test-kit';
import { type ControlProject, getNum, type LadderDevice, type LadderSheet, newProject } from '../controls';
import { ladder, projectOf, running, text } from '../controls/ladders.test-kit';
import { BLOCKS, blockType, insOf, newBlock, newFbdSheet } from '../fbd';
import { newSfcSheet } from '../sfc';
import { importL5X, toST, writeL5X } from '.';
import { controllerWith } from './controller.test-kit';

const INPUTS = ['A', 'B', 'C', 'D'];
/**
 * Each output that randomLadder can pick writes to one of these tags. An output on a new tag needs
 * an entry here, or its effect shows only where a contact reads it.
 */
const WATCHED = ['Y0', 'Y1', 'Y2', 'N', 'K', 'T1.ACC', 'T2.DN', 'C1.ACC'];

/**
 * The scan count doubles as the seed, so two projects run for the same number of scans get the
 * same inputs and their histories can be compared entry by entry. Inputs are redrawn when n is a
 * multiple of calm: on every scan at 1, on scans 0, 5, 10 at 5. Each entry ends with the fault and
 * the number of text errors, so those must agree too.
 */
function history(project: ControlProject, scans: number, watched = WATCHED, calm = 1): string[] {
  const [sim, { below }] = [running(project), dice(scans)];
  return Array.from({ length: scans }, (_, n) => {
    sim.scan(n % calm ? {} : Object.fromEntries(INPUTS.map(name => [name, below(3) > 0])));
    return `${watched.map(sim.num)} ${sim.st.fault} ${sim.st.stErr.size}`;
  });
}

/**
 * Contacts go in columns 0 to 3 and outputs in column 7. Some contacts read what the outputs write
 * (Y0, C1.DN, N.0), which makes the result depend on the order of evaluation. The seed fixes the
 * whole sheet, so a failing one can be built again.
 */
function randomLadder(seed: number, extra: string[]): LadderSheet {
  const { below, pick } = dice(seed);
  const contact = (): string | Partial<LadderDevice> =>
    pick([
      `${pick(['no', 'nc', 'pbno', 'pbnc', 'fuse'])} ${pick(INPUTS)}`,
      `no ${pick(INPUTS)}`,
      `${pick(['no', 'nc'])} ${pick(['Y0', 'Y1', 'C1.DN', 'T2.DN', 'N.0'])}`,
      pick<string | Partial<LadderDevice>>([
        'tonc T1',
        { type: 'grt', a: 'N', b: 3 },
        { type: 'lim', low: 'K', a: 'N', high: 2 },
        ...extra,
      ]),
    ]);
  const outputs = [
    'coil Y0',
    'coil Y1',
    'otl Y2',
    'otu Y2',
    'res C1',
    { type: 'ctu', tag: 'C1', preset: 2 },
    { type: 'tcoil', tag: 'T1', preset: 100 },
    { type: 'tof', tag: 'T2', preset: 100 },
    { type: 'add', a: 'N', b: 3, dest: 'N' },
    { type: 'div', a: 'N', b: 2, dest: 'N' },
    { type: 'cpt', dest: 'K', expr: 'MAX(N, 1) MOD 5' },
  ];
  const cells: Parameters<typeof ladder>[0] = {};
  const links: string[] = [];
  for (let r = 0; r < 7; r++) {
    for (let c = 0; c < 4; c++) if (below(5) < 2) cells[`${r}:${c}`] = contact();
    if (below(3)) cells[`${r}:7`] = pick(outputs);
    // A link ties its row to the one below, so row 6 gets none.
    for (let n = r < 6 ? below(3) : 0; n > 0; n--) links.push(`${r}:${below(5)}`);
  }
  return ladder(cells, links.join(' '));
}

function expectSameAsText(
  sheet: Parameters<typeof toST>[1],
  scans: number,
  watched?: string[],
  calm?: number,
): void {
  const converted = toST(projectOf(sheet), sheet);
  // Checked first, because a part that was not converted would otherwise show up only as a
  // puzzling difference in the histories.
  expect(converted.missed).toEqual([]);
  expect(history(projectOf(text(converted.text)), scans, watched, calm), converted.text).toEqual(
    history(projectOf(sheet), scans, watched, calm),
  );
}

test('1,000 random ladders do the same as text', () => {
  for (let seed = 1; seed <= 1000; seed++) expectSameAsText(randomLadder(seed, ['pedge A', 'nedge B']), 30);
});

test('1,000 random ladders do the same after an export and import', () => {
  for (let seed = 1, compared = 0; compared < 1000; seed++) {
    // Skipped seeds do not count as compared. This bound fails the test when fewer than 1,000 of
    // the first 2,999 seeds survive the export, instead of letting it search on.
    expect(seed, 'most rungs can be drawn again').toBeLessThan(3000);
    const project = projectOf(randomLadder(seed, ['ons OS']));
    // A rung without outputs is not imported, and with it would go its one-shot's writing.
    const shots = Object.values((project.sheets[0] as LadderSheet).cells).filter(e => e.type === 'ons');
    // Two one-shots under one tag would share their memory, so each gets its own.
    for (const [n, e] of shots.entries()) e.tag = `OS${n}`;
    const file = writeL5X(project);
    const { sheets, notes } = importL5X(file.text, newProject());
    // Read back here, a division does what it did before.
    if (
      file.differs.some(what => !what.includes('DIV keeps')) ||
      notes.some(note => !note.includes('the rung has no output'))
    )
      continue;
    expect(history(projectOf(...sheets), 30), `${seed} ${file.text}`).toEqual(history(project, 30));
    compared++;
  }
});

test('an export that names no difference does the same in a controller', () => {
  for (let seed = 1; seed <= 1000; seed++) {
    // Listing the one-shot twice gives it two of the five entries in the last group of contacts.
    const sheet = randomLadder(seed, ['ons OS', 'ons OS']);
    for (const [key, e] of Object.entries(sheet.cells))
      if (e.type === 'ons') e.tag = `OS${key.replace(':', '_')}`;
    const project = projectOf(sheet);
    const file = writeL5X(project);
    if (file.differs.some(what => !what.includes('DIV keeps'))) continue;
    const [sim, { st, scan }, { below }] = [running(project), controllerWith(file.text), dice(seed)];
    for (let n = 0; n < 30; n++) {
      // The controller scans second, on the simulation's inputs. Only the values after the last of
      // the 30 scans are compared.
      st.inputs = sim.st.inputs;
      sim.scan(Object.fromEntries(INPUTS.map(name => [name, below(3) > 0])));
      scan();
    }
    expect(
      WATCHED.map(tag => getNum(st, tag)),
      `${seed} ${file.text}`,
    ).toEqual(WATCHED.map(sim.num));
  }
});

test('the second output of a rung does not see what the first wrote', () => {
  // The link puts RES C1 and OTL FULL on one rung behind C1.DN. If the latch looked at C1.DN again
  // after the reset, it would find it off and FULL would never be set.
  const sheet = ladder(
    {
      '0:0': 'no A',
      '0:7': 'ctu C1',
      '1:0': 'no C1.DN',
      '1:7': 'res C1',
      '2:7': 'otl FULL',
      '3:0': 'no B',
      '3:7': 'tgl Y0',
    },
    '1:1',
  );
  // Shows that the simulation itself sets FULL; without this, both sides could agree on 0. FULL is
  // latched, so the last entry is enough.
  expect(history(projectOf(sheet), 1000, ['FULL']).at(-1)).toMatch(/^1/);
  expectSameAsText(sheet, 1000, ['FULL', 'C1.ACC', 'Y0']);
});

test('random diagrams, loops included, do the same as text', () => {
  const types = Object.keys(BLOCKS).filter(type => BLOCKS[type].group !== 'io');
  for (let seed = 1; seed <= 300; seed++) {
    const [{ below, pick }, sheet] = [dice(seed), newFbdSheet()];
    const add = (type: string, more = {}) =>
      sheet.blocks.push({ ...newBlock(type, below(900), below(600)), ...more });
    for (const tag of INPUTS) add('in', { tag });
    add('const', { value: '100' });
    for (let n = 0; n < 5; n++) add(pick(types), below(4) ? {} : { neg: [0] });
    // Copied before the outputs are added, so no wire starts at one. Blocks may feed earlier
    // blocks, which is how loops arise.
    const sources = [...sheet.blocks];
    for (const tag of ['Y0', 'Y1', 'Y2']) add('out', { tag });
    for (const block of sheet.blocks) {
      for (const i of insOf(block).keys()) {
        const from = pick(sources);
        const o = below(blockType(from).outs.length);
        // Leaves some pins unwired, and no block feeds itself directly.
        if (from === block || !below(6)) continue;
        sheet.wires.push({ id: '', a: from.id, o, b: block.id, i });
        if (block.type === 'out' && from.type === 'const') block.neg = [0];
      }
    }
    expectSameAsText(sheet, 30);
  }
});

test('a number from another sheet counts as on at a bit pin', () => {
  // N is written on the text sheet, so the diagram alone does not show that it is a number. It
  // must count as on whenever it is not 0: a bitwise 2 AND 1 would give 0.
  const [sheet, counting] = [newFbdSheet(), text('N := N + 1;')];
  sheet.blocks = [['in', 'N'], ['in', 'A'], ['and'], ['out', 'Y0']].map(([type, tag], i) => ({
    ...newBlock(type, 100 * i, 0),
    id: `${i}`,
    tag,
  }));
  sheet.wires = [
    [0, 2, 0],
    [1, 2, 1],
    [2, 3, 0],
  ].map(([a, b, i]) => ({ id: '', a: `${a}`, o: 0, b: `${b}`, i }));
  const project = projectOf(counting, sheet);
  expect(history(projectOf(counting, text(toST(project, sheet).text)), 30)).toEqual(history(project, 30));
});

test('a chart does the same as text, to the scan', () => {
  const chart = newSfcSheet();
  Object.assign(chart.steps[0], { trans: [{ cond: 'A AND IDLE.T >= 100', to: 'run' }] });
  Object.assign(chart.steps[1], {
    action: 'N := RUN.T; Y0 := RUN.X;',
    trans: [{ cond: 'run.t >= 400' }, { cond: 'NOT B', to: 'IDLE' }],
  });
  // Holding the inputs for five scans gives RUN a chance to reach 400 before NOT B sends it back
  // to IDLE. N copies RUN.T, so a step that starts one scan late is noticed.
  expectSameAsText(chart, 400, WATCHED, 5);
});
