// The whole program, linked to a stand-in controller: what the operator presses arrives, and never stays on.
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { FakeController } from '../../host/modbus/controller.test-kit';
import { ladder, projectOf } from '../../src/engine/controls/ladders.test-kit';
import { newScreen, newWidget } from '../../src/engine/controls/screens';
import { type Program, startProgram } from '../program';
import { onScreen } from '../screen';
import { PATIENCE } from '../patience';

let program: Program;
let plc: FakeController;
const { see, click, reload } = onScreen(() => program.page);
const run = (code: string): Promise<any> => program.page.evaluate(code);
const command = (id: string) => run(`kelderonUI.runCommand('${id}'); 0`);
/**
 * Polls in the test process and not in the page, because the state of the controller lives here.
 */
const until = (holds: () => unknown) => vi.waitUntil(holds, { timeout: PATIENCE, interval: 10 });

const button = { ...newWidget('button', 100, 100), tag: 'START' };
/**
 * The tags fill columns 0 to 4 of the first rung, so START is the fifth contact. The dialog lists
 * it as M05, and the tests watch marker 5 for it.
 */
const contacts = Object.fromEntries(['A', 'B', 'C', 'D', 'START'].map((tag, c) => [`0:${c}`, `no ${tag}`]));
const project = projectOf(
  { ...newScreen(), widgets: [button, { ...newWidget('sw', 300, 100), tag: 'A' }] },
  ladder({ ...contacts, '1:0': 'pbnc PB1', '1:7': 'mcoil M1' }),
);

/** A design is asked once whether the controller has its program sheet. */
async function connect(asks = false): Promise<void> {
  await command('ct_plclink');
  await see('#modal', 'PLC network address');
  for (const [id, text] of Object.entries({ '#plc-host': '127.0.0.1', '#plc-port': plc.port }))
    await run(`document.querySelector('${id}').value = '${text}'`);
  // The write option is ticked after both fields are filled, and Enter then confirms the window.
  await program.page.click('#plc-write');
  await program.page.keyboard.press('Enter');
  if (asks) {
    // Until the question is answered the link may only watch, so that text is checked before the
    // answer is given.
    await see('#modal', 'M05 START');
    await see('#ctPlc', 'watching only');
    await click('#modal .btn', 'Yes, send the buttons');
  }
  await see('#ctPlc', 'screen buttons are sent to the PLC');
}

/**
 * Returns only once the press has reached the controller. The mouse button is still down then, and
 * each caller must end the press with released().
 */
async function hold(): Promise<void> {
  await run('__CT.startSim()');
  // x and y of a DOMPoint are getters on its prototype and would be lost on the way out of the
  // page, so they are copied into a plain object.
  const { x, y } = await run(
    `(({ x, y }) => ({ x, y }))(${ON_BUTTON}.matrixTransform(ctRoot.getScreenCTM()))`,
  );
  await program.page.mouse.move(x, y);
  await program.page.mouse.down();
  await until(() => plc.markers.has(5));
}
const ON_BUTTON = `new DOMPoint(${button.x + button.w / 2 + 40}, ${button.y + button.h / 2 + 64})`;

/**
 * The marker has to go out while the mouse button is still down; with mouse.up() first, the
 * ordinary release would clear it and the test would prove nothing.
 */
async function released(): Promise<void> {
  await until(() => !plc.markers.size);
  await program.page.mouse.up();
}

/**
 * __CT is used only after #ctSvg exists. The project is put in as a new object, which has no
 * earlier answer about its program sheet.
 */
async function openProject(): Promise<void> {
  await command('ct_tags');
  await program.page.waitForSelector('#ctSvg');
  await command('ct_tags');
  await run(`__CT.proj = ${JSON.stringify(project)}; __CT.open(__CT.proj.sheets[0])`);
}

beforeAll(async () => {
  [program, plc] = await Promise.all([startProgram(), new FakeController().start()]);
  await openProject();
});
afterAll(async () => {
  await program.stop();
  await plc.stop();
});

test('Run writes nothing, real inputs drive the simulator, and a press goes out with its release', async () => {
  // Markers 1 and 5 are already on, so a link that wrote its own state at the start would show up
  // in plc.writes.
  plc.markers.add(1).add(5);
  await connect(true);
  await run('__CT.startSim()');
  await click('#ctPlc .btn', 'NO');
  await see('#ctPlc [data-group=Q]', 'same');
  plc.inputs[0] = true;
  await see('#ctPlc [data-group=Q]', 'different');
  // Connecting, running and a change of input have sent nothing; answering NO only stored the
  // inversion of I1 in the project.
  expect([plc.writes, await run('__CT.proj.linkInv')]).toEqual([[], { I1: true }]);
  await see('#ctSvg [data-widget=sw]', 'ON');

  // hold() waits for marker 5, which was set above and would let it return before any press
  // arrived.
  plc.markers.clear();
  await hold();
  await program.page.keyboard.press('Escape');
  await released();
  // Repeated writes are folded together, and a Set keeps the order of first appearance: on (FF00)
  // comes before off (0000).
  expect([...new Set(plc.writes)]).toEqual(['5 1004 FF00', '5 1004 0000']);
});

test('a held button is let go when the connection is cut, at Disconnect, and with the page', async () => {
  await hold();
  plc.cut();
  await released();
  await see('.toast', 'The connection to the easyE4 was lost');

  // No question this time: the same design was answered for in the first test.
  await connect();
  await hold();
  await run(`document.querySelector('#ctPlc header .btn').click()`);
  await released();

  await connect();
  await hold();
  // Registered before the reload, because the page asks while it is being left.
  program.page.once('dialog', dialog => void dialog.accept()); // about unsaved work
  await reload();
  await released();
  await until(() => !plc.sockets.size);
});

test('another design ends writing', async () => {
  // The reload emptied the page, so the project is put in again, and as a new design it is asked
  // about again.
  await openProject();
  await connect(true);
  await program.api('/new', {});
  await see('#ctPlc', 'screen buttons are no longer sent');
});
