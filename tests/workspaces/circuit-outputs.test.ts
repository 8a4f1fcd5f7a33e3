// A circuit in the built program: simulated, routed with an imported part, and packed for the board house.
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Program, startProgram } from '../program';
import { onScreen } from '../screen';
import { asUser } from '../user';

let program: Program;
/**
 * The helpers get a function and not the program itself, because `program` is still undefined when
 * this line runs; beforeAll fills it later.
 */
const { script, run, command, press, said, type, chooseFile } = asUser(() => program);
const { see, click, reload } = onScreen(() => program.page);

// A 5 V source feeds the ends of a 4k potentiometer, whose wiper R1.2 is OUT, with 1u from there
// to GND. The nets use the references B1, R1 and C1 that the three parts receive.
beforeAll(async () => {
  program = await startProgram();
  await script(`
    kn.elecOpen();
    ['BAT', 'POT', 'C'].forEach((device, k) => kn.elecPart(device, 40 * k, 0, { value: ['5', '4k', '1u'][k] }));
    kn.elecNet('IN', ['B1.+', 'R1.1']);
    kn.elecNet('OUT', ['R1.2', 'C1.1']);
    kn.elecNet('GND', ['B1.-', 'R1.3', 'C1.2']);`);
});
// `program` stays undefined when the start fails, and the ?. keeps that first error from being
// followed by a second one.
afterAll(() => program?.stop());

test('the tables follow a wiper, a sweep is plotted, and scripts run with the stored settings', async () => {
  const { page } = program;
  await command('el_simulate');
  // The wiper begins in the middle, 5 V / 2. One step to the left adds 1 % of 5 V, hence 2.55 V
  // below.
  await see('.elec-sim td', '2.5 V');
  await page.focus('.elec-sim .slider');
  await page.keyboard.press('ArrowLeft');
  await see('.elec-sim td', '2.55 V');
  await page.select('#sim-type', 'ac');
  await press('Run');
  // With the wiper at 0.51 the level is 20 log 0.51 = -5.85 dB. The source resistance is 4k × 0.51
  // × 0.49, about 1k, which with 1u gives a corner near 159 Hz; the 178 Hz in the summary lies
  // just beyond it.
  await see('.elec-sim .summary', 'OUT: -5.9 dB at 10 Hz, 3 dB down by 178 Hz');
  // page.type adds to what the field holds and does not clear it first. The newline starts the
  // run, which must fail with a word on the stop frequency.
  await page.type('#sim-fstart', 'meg\n');
  await see('.elec-sim .failure', 'stop frequency');
  // The failed run must also have dropped the earlier results, or there would still be something
  // to save.
  await press('Save Results');
  await said('Run the simulation first');
  await press('Close');
  // The wiper position outlives the window: a script that names no setting still gets 2.55 V.
  expect(await script(`return kn.elecSimulate({ type: 'op' }).v.OUT`)).toBeCloseTo(2.55, 6);
});

test('an imported part is routed, and is there at the next start; a refused grid costs no traces', async () => {
  const { page, home } = program;
  const files = {
    'Probe.kicad_sym':
      '(kicad_symbol_lib (symbol "Probe" (pin passive line (at 0 0 0) (length 2.54) (number "1"))))',
    'Lug.kicad_mod':
      '(footprint "Lug" (pad 1 thru_hole oval (at 0 0) (size 2 3) (drill oval 1 2) (layers *.Cu)))',
  };
  for (const [name, text] of Object.entries(files)) await writeFile(join(home, name), text);
  await command('el_place');
  // The wait must be in place before the press, or the chooser could open unnoticed; Promise.all
  // starts both in that order.
  const [chooser] = await Promise.all([page.waitForFileChooser(), press('Import KiCad files')]);
  await chooser.accept(Object.keys(files).map(name => join(home, name)));
  await click('#modal .link', '1 note');
  await see('#modal li', 'Slots');
  await page.keyboard.press('Escape');
  await script(`
    kn.elecPart('X_Probe', 0, 40, {});
    kn.elecNet('OUT', ['U1.1']);
    kn.elecOpen('board');`);
  // None of the four parts has been placed on the board yet, so the router has to name them all
  // and route nothing.
  await command('el_autoroute');
  await press('OK');
  await said('B1, R1, C1 and U1 are not on the board');
  await script(`
    ['B1', 'R1', 'C1', 'U1'].forEach((ref, k) => kn.elecPlace(ref, 15 + 12 * k, 10 + 7 * k, {}));
    kn.elecOpen('board');`);

  await command('el_cam');
  await chooseFile('early.zip');
  // A net of n pins needs n - 1 connections: IN has 2 pins, OUT 3 with U1.1, and GND 3, so 1 + 2 +
  // 2 = 5.
  await said('5 airwires still unrouted');
  await command('el_autoroute');
  await press('OK');
  await said('5 of 5 connections routed');
  // That is where a long run shows its progress.
  await page.waitForSelector('#status', { visible: true });
  await command('el_autoroute');
  await type('pitch', '0.01');
  await page.click('#dialog [data-key=keep] input');
  await press('OK');
  await said('use a coarser grid');
  expect(await script('return kn.elecDRC()')).toEqual([]);
  // One undo takes away all traces, so the first routing was a single step and the refused one
  // left none. The array is evaluated from left to right: the traces are counted before the board
  // is routed again.
  await run('__ELEC.undo()');
  expect(await script('return [kn.elecStats().traces, kn.elecAutoroute({}).unrouted]')).toEqual([0, 0]);
  await command('el_cam');
  await chooseFile('board.zip');
  await said('the slots of U1 are drilled as round holes');
  // A string pattern replaces only its first match, which is the position of the pin.
  const moved = files['Probe.kicad_sym'].replace('(at 0', '(at 5.08');
  await run(`__KICAD.importFiles([{ name: 'a.kicad_sym', text: ${JSON.stringify(moved)} }])`);
  await said('The pins of U1 have moved');

  // The handler has to be there before the reload, since an unanswered question would hold the
  // page back.
  page.on('dialog', question => question.accept());
  await reload();
  expect(await script(`return kn.elecDevices().find(device => device.id === 'X_Probe').footprints`)).toEqual([
    'Lug',
  ]);
});

test('a whole library says how many parts it holds, and can be refused', async () => {
  const parts = Array.from({ length: 12 }, (_, k) => `(symbol "Part${k}")`);
  const text = `(kicad_symbol_lib ${parts.join(' ')})`;
  const count = () => script('return kn.elecDevices().length');
  const before = await count();
  const answers = [];
  for (const caption of ['Cancel', 'Add 12 parts']) {
    // The promise is not awaited here: it settles only after the question is answered below, so
    // waiting now would never end. A refused import gives undefined, which the ?. passes on.
    const imported = run(
      `__KICAD.importFiles([{ name: 'a.kicad_sym', text: ${JSON.stringify(text)} }]).then(result => result?.devices.length)`,
    );
    await see('#modal', 'it holds 12 parts');
    await press(caption);
    answers.push([await imported, (await count()) - before]);
  }
  expect(answers).toEqual([
    [undefined, 0],
    [12, 12],
  ]);
});
