// What lies around the 3D view: toolbar, menus, keys, windows, workspaces.
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { closePages } from '../browser';
import { openWindow } from '../window';

let page: Page;
/**
 * The code runs in the page, and if its value is a promise, the promise is awaited.
 */
const run = (code: string): Promise<any> => page.evaluate(code);
const wait = (ms: number) => new Promise(done => setTimeout(done, ms));

beforeAll(async () => {
  page = await openWindow(
    'app/commands/index',
    'app/commands/table',
    'app/shell/interface-size',
    'app/shell/run',
    'app/shell/keys/search',
    'app/shell/toolbar/toolbar',
    'app/shell/bars/view-settings',
    'app/workspace/add',
    'app/workspace/editors',
    'app/workspace/switch',
    'ui/menu',
    'ui/messages',
  );
});
afterAll(closePages);
// Each test starts with nothing open, nothing selected and a single box of 40 by 30 by 20. The
// notes are emptied last, so that nothing said during the reset counts. Tabs, canvases, sections
// and the window's size are not reset here, so a test that changes them puts them back itself.
beforeEach(() =>
  run(`closeMenus(); closeModal(); closeSearch(); closeCommand(false); A.sketcher.exit(false); A.selection = [];
    A.features = [{ id: 'bx', type: 'box', w: 40, d: 30, h: 20 }]; rebuild(); A.lastCmd = {}; notes.length = 0`),
);

/**
 * This takes the first element that contains the text. The empty default is contained in any text,
 * so then the first match of the selector counts. If nothing fits, the call throws.
 */
const middle = (selector: string, text = ''): Promise<[number, number]> =>
  page.$$eval(
    selector,
    (all, text) => {
      const { x, y, width, height } = all.find(e => e.textContent!.includes(text))!.getBoundingClientRect();
      return [x + width / 2, y + height / 2] as [number, number];
    },
    text,
  );
/**
 * The mouse clicks at a place and not on an element, so whatever lies on top there gets the click,
 * as it would for a user.
 */
const click = async (selector: string, text?: string) => page.mouse.click(...(await middle(selector, text)));
const point = async (entry: string) => page.mouse.move(...(await middle('.menu .item', entry)));
/**
 * A button that is hidden has no width, so only those on show are counted, under the label of
 * their panel.
 */
const tools = (): Promise<Record<string, number>> =>
  page.$$eval('.tpanel', panels =>
    Object.fromEntries(
      panels.map(panel => [
        panel.querySelector('.tlabel')!.textContent!,
        [...panel.querySelectorAll<HTMLElement>('.tool')].filter(tool => tool.offsetWidth).length,
      ]),
    ),
  );

test('a narrow toolbar keeps a button of every panel, and the way out of the sketch', async () => {
  await run(`A.sketcher.enter('XY')`);
  const resize = async (width: number) => {
    await page.setViewport({ width, height: 800 });
    // The wait ends once the buttons fit. The pause after it lets the toolbar's own delay run out,
    // so the count is not taken halfway.
    await page.waitForFunction(`document.querySelector('#panels').scrollWidth <= innerWidth - 111`);
    await wait(400); // the toolbar waits for the end of a drag at the window's edge
    return tools();
  };
  const narrow = await resize(900);
  expect(Math.min(...Object.values(narrow))).toBeGreaterThan(0);
  // The full panel has 8 buttons, so fewer here proves that the narrow window did put some away.
  expect(narrow.CREATE).toBeLessThan(8);
  const [x, y] = await middle('.tpanel.finish .tool');
  // Asking which element lies at the button's middle shows that nothing covers it and that it can
  // really be clicked.
  expect(await run(`document.elementFromPoint(${x}, ${y}).closest('.tool').dataset.id`)).toBe('finish');
  expect(x).toBeLessThan(900);
  const wide = {
    CREATE: 8,
    MODIFY: 5,
    CONSTRAINTS: 13,
    INSPECT: 1,
    INSERT: 2,
    SELECT: 1,
    'FINISH SKETCH': 1,
  };
  // The buttons that were put away must come back when there is room again.
  expect(await resize(1920)).toEqual(wide);
  // The tests that follow share this window and expect its usual size.
  await page.setViewport({ width: 1280, height: 800 });
});

test('a toolbar that shows what it did is not measured again, which would lay out the whole window', async () => {
  // The property on the element itself hides the browser's own and counts how often it is read.
  // Deleting it brings the browser's back. What it returns is the count, a small number, so the
  // row seems to fit.
  const measured = (code: string) =>
    run(`(() => {
      const row = document.getElementById('panels');
      let times = 0;
      Object.defineProperty(row, 'scrollWidth', { configurable: true, get: () => ++times });
      ${code};
      delete row.scrollWidth;
      return times;
    })()`);
  expect(await measured(`setTabs('model'); setTabs('model')`)).toBe(0);
  // Another tab brings other buttons, so here measuring is needed. This also proves that the
  // counter works, without which the zero above would say little.
  expect(await measured(`A.tab = 'SURFACE'; setTabs('model')`)).toBeGreaterThan(0);
  // The reset between tests leaves the tab alone, so it is put back here.
  await run(`A.tab = 'SOLID'; setTabs('model')`);
});

test('other tabs wait for the sketch to be finished', async () => {
  await run(`A.sketcher.enter('XY')`);
  await click('#tabs .tab', 'SURFACE');
  expect(
    await run(`[notes.at(-1), document.querySelector('#tabs [aria-selected=true]').textContent]`),
  ).toEqual(['Finish the sketch to use other tabs', 'SKETCH']);
});

test('filters are switched while their menu stays open', async () => {
  // The submenu is the last menu in the page, and each of its entries is read with its tick.
  const ticks = () =>
    page.$$eval('.menu:last-of-type .item', items =>
      items.map(item => `${item.textContent!.trim()} ${item.querySelector('input')!.checked}`),
    );
  await click('.tlabel', 'SELECT');
  await point('Selection Filters');
  await click('.menu .item', 'Select All');
  // One click clears all 27 entries, Select All among them, and the submenu is still there to be
  // read.
  const off = await ticks();
  expect([off.length, off.filter(line => line.endsWith('true'))]).toEqual([27, []]);
  // With one filter switched on by itself, Select All has to switch on the others and leave this
  // one on, instead of flipping each.
  await click('.menu .item', 'Select Through');
  await click('.menu .item', 'Select All');
  expect(await ticks()).toEqual(off.map(line => line.replace('false', 'true')));
  // Select Through ends switched off, as later tests use the same filters.
  await click('.menu .item', 'Select Through');
});

test('each kind of thing is hidden as a whole, and comes back; a greyed one ticks alone', async () => {
  // Drawing and reading happen in one go, because a browser may clear a WebGL canvas once the
  // frame has been shown.
  const picture = () =>
    run('A.viewer.requestRender(), A.viewer.tick(), A.viewer.renderer.domElement.toDataURL()');
  // The scene holds something of each kind that is expected to change the picture. Without
  // animation the view is in place at once, so two pictures can be compared exactly.
  await run(`A.viewer.animDur = 0;
    const pixel = document.createElement('canvas').toDataURL('image/jpeg');
    const at = { url: pixel, w: 30, h: 30 }, cap = { o: [0, 0, 20], n: [0, 0, 1] };
    A.features = [{ id: 'bx', type: 'box', w: 40, d: 30, h: 20 }, { id: 'g', type: 'facegroups', body: 'bx' },
      { id: 'o', type: 'jointorigin', p: [60, 0, 0], n: [0, 0, 1] }];
    A.canvases = [{ ...at, id: 'c', name: 'C', plane: 'XZ' }, { ...at, id: 'd', name: 'D', plane: cap, decal: true }];
    A.sections = [{ name: 'S', on: true, plane: { o: [5, 0, 0], n: [1, 0, 0] }, base: { kind: 'plane', id: 'YZ' }, offset: 5 }];
    rebuild(); A.viewer.setView('home')`);
  await wait(300); // for the pictures
  await click('[data-nav=display]');
  await point('Object Visibility');
  const seen = await picture();
  const changes: string[] = [];
  // Each kind is clicked twice. The first click may change the picture, and the second must bring
  // back the very same one. PMI is clicked as well, but this scene has none to hide, so it is
  // absent from the expected list.
  for (const kind of ['Joint Origins', 'PMI', 'Canvases', 'Decals', 'Analysis', 'Mesh Face Groups']) {
    await click('.menu:last-of-type .item', kind);
    if ((await picture()) !== seen) changes.push(kind);
    await click('.menu:last-of-type .item', kind);
    if ((await picture()) !== seen) changes.push(`${kind} does not come back`);
  }
  await click('.menu:last-of-type .item', 'Sketches');
  const hidden = await run(
    `document.querySelector('#tree .eye[aria-pressed=false]')?.parentElement.innerText.trim()`,
  );
  expect(hidden).toBe('Sketches');
  // The canvases and sections would otherwise stay for the next tests, and so would the hidden
  // sketches.
  await run('A.canvases = []; A.sections = []; A.viewer.setClip(null); showKind("sketches")');
  expect(changes).toEqual(['Joint Origins', 'Canvases', 'Decals', 'Analysis', 'Mesh Face Groups']);
});

test('a pointer on its way into a submenu may cross other entries', async () => {
  const open = () => run(`document.querySelectorAll('body > .menu').length`);
  await run(`openMenu([['More', ['box', 'hole', 'fillet']], 'extrude', 'revolve'], 300, 300)`);
  const [x, y] = await middle('.menu .item', 'More');
  await page.mouse.move(x, y);
  expect(await open()).toBe(2);
  // This point lies over the next entry, but 20 to the right and so towards the submenu, which
  // stays open.
  await page.mouse.move(x + 20, y + 24);
  expect(await open()).toBe(2);
  // From 20 back to 10 the pointer moves left while it goes on down, so it is no longer heading
  // for the submenu.
  await page.mouse.move(x + 10, y + 48); // away from it
  expect(await open()).toBe(1);
});

test('menus stay inside the window', async () => {
  // The menu is asked for 30 from the right edge and 10 from the bottom, where it cannot fit. It
  // is moved in until 4 pixels remain on both sides.
  const edges = await run(`(() => {
    const box = openMenu([['More', ['box']], 'extrude'], innerWidth - 30, innerHeight - 10).getBoundingClientRect();
    return [innerWidth - box.right, innerHeight - box.bottom];
  })()`);
  expect(edges).toEqual([4, 4]);
  await point('More');
  const [parent, sub] = await page.$$eval('body > .menu', all =>
    all.map(m => m.getBoundingClientRect().toJSON()),
  );
  // There is no room on the right, so the submenu opens to the left and overlaps its parent by
  // less than 10 pixels.
  expect(sub.right).toBeLessThan(parent.left + 10);
});

test('letters go by the place of the key, and to nobody while a window is open', async () => {
  // Code is the place on the keyboard and key the letter printed there. The answer is the name of
  // the command that is open afterwards, or null.
  const press = (code: string, key: string) =>
    run(
      `dispatchEvent(new KeyboardEvent('keydown', { code: '${code}', key: '${key}' })); A.cmd?.def.name ?? null`,
    );
  expect(await press('KeyA', 'q')).toBe('Appearance'); // a French keyboard: this is A
  await run('closeCommand(false)');
  expect(await press('KeyQ', 'a')).toBe('Press Pull');
  await run(`closeCommand(false); modal('A', 'x')`);
  expect(await press('KeyE', 'e')).toBeNull();
  // The same key works as soon as the window is closed, so it was the window that held it back.
  await page.keyboard.press('Escape');
  expect(await press('KeyE', 'e')).toBe('Extrude');
});

test('Enter presses the button that has the focus, and Space repeats the last command', async () => {
  // Box is set as the last command, so Enter would open it if the key repeated a command instead
  // of pressing the focused button.
  await run(`A.lastCmd.design = 'box'; document.querySelector('.tool[data-id=extrude]').focus()`);
  await page.keyboard.press('Enter');
  expect(await run('A.cmd.def.name')).toBe('Extrude');
  await run('closeCommand(false); document.activeElement.blur()');
  await click('#tabs .tab', 'SOLID'); // a pressed button keeps no focus that Space would press again
  await page.keyboard.press('Space');
  expect(await run('A.cmd.def.name')).toBe('Box');
  // Each place has its own: neither Box nor what opened the sketch would run in it.
  await run(`closeCommand(false); notes.length = 0; runCommand('sketch'); A.sketcher.choosePlane('XY')`);
  await page.keyboard.press('Space');
  // Had Space tried to run a design command, the refusal would be among the notes.
  expect(await run('[A.mode, notes.includes("Finish the sketch first")]')).toEqual(['sketch', false]);
  // Going back to the select tool does not count as a command, so Space takes up the circle again.
  await run(`runCommand('circle'); A.sketcher.setTool('select')`);
  await page.keyboard.press('Space');
  expect(await run('A.sketcher.tool')).toMatch(/circle/);
  await run(`A.sketcher.exit(false)`);
  await page.keyboard.press('Space');
  // Outside the sketch the design's own last command counts again. That was sketch, which begins
  // by asking for a plane.
  expect(await run('A.mode')).toBe('pickPlane');
  await run('A.sketcher.cancelPlanePick()');
});

test('Delete and V act on the bodies whose faces are selected, Delete as one step', async () => {
  // Each body is selected twice, as itself and through a face. If V flipped visibility once per
  // item, the second would undo the first, so the two hidden bodies show that each was handled
  // once.
  await run(`A.features.push({ id: 'cy', type: 'cylinder', radius: 5, height: 9, at: [60, 0, 0], op: 'new' }); rebuild();
    A.selection = A.result.bodies.flatMap(({ key }) => [{ kind: 'body', body: key }, { kind: 'face', body: key, id: 1 }])`);
  await page.keyboard.press('v');
  expect(await run('[A.hidden.bodies.size, A.selection.length]')).toEqual([2, 0]);
  await run(`A.hidden.bodies.clear(); A.selection = [{ kind: 'face', body: A.result.bodies[0].key, id: 1 }]`);
  // Delete does not take the cylinder or the box out of the list of features but adds one that
  // removes the body. A single undo therefore brings back two bodies and two features.
  await page.keyboard.press('Delete');
  expect(await run(`[A.result.bodies.length, A.features.at(-1).type]`)).toEqual([1, 'remove']);
  await click('#undo');
  expect(await run(`[A.result.bodies.length, A.features.length]`)).toEqual([2, 2]);
});

test('the search finds commands by parts of their names, in a sketch the sketch tools', async () => {
  // Only text that stands directly in the entry is joined, so anything in nested elements does not
  // get into the name.
  const names = () =>
    page.$$eval('#search .item', items =>
      items.map(item =>
        [...item.childNodes]
          .filter(node => node.nodeType === 3)
          .map(node => node.nodeValue!.trim())
          .join(''),
      ),
    );
  await page.keyboard.press('s');
  await page.keyboard.type('BOX');
  expect(await names()).toContain('Box');
  await run(`openMenu(['box'], 50, 50)`);
  // Escape closes one thing at a time: the search goes and the menu stays.
  await page.keyboard.press('Escape');
  expect(await run('[searchOpen(), menuOpen()]')).toEqual([false, true]);
  await run(`closeMenus(); openSearch()`);
  // Part of a name is enough, and Enter runs the entry that was found.
  await page.keyboard.type('cyl');
  await page.keyboard.press('Enter');
  expect(await run('A.cmd.def.name')).toBe('Cylinder');
  await run(`closeCommand(false); openSearch()`);
  await page.keyboard.type('preferences');
  expect(await names()).toEqual([]);
  await run(`closeSearch(); A.sketcher.enter('XY'); openSearch()`);
  expect(await names()).toContain('Line');
  expect(await names()).not.toContain('Change Parameters');
});

// The second value is code that brings the program into the state in which the command is tried.
// The third row has no such state, and there the command does nothing and says nothing.
test.each([
  ['extrude', `A.sketcher.enter('XY')`, 'Finish the sketch first'],
  ['line', 'A.sketcher.startPlanePick()', 'Select a plane or a flat face to sketch on first'],
  ['line', '', undefined],
  ['probe', '', 'Open a drawing first'],
])('%s is refused where it does not fit: %s', async (id, before, message) => {
  // The probe carries a refusal of its own, whose text must be shown as it is.
  await run(
    `addCommands({ probe: { name: 'Probe', refusal: () => 'Open a drawing first', run() {} } }); ${before}`,
  );
  await run(`runCommand('${id}')`);
  // The notes are emptied before each test, so undefined means that no message was given.
  expect(await run('notes.at(-1)')).toBe(message);
  expect(await run('A.cmd')).toBeNull();
  await run(`A.mode === 'pickPlane' && A.sketcher.cancelPlanePick()`);
});

test('a message shows as often as it is said; one that asks for something goes once it is done', async () => {
  // These would stay for ever.
  const added = await run(`(() => {
    const [later, shown] = [setTimeout, document.getElementsByClassName('toast')], before = shown.length;
    A.sketcher.enter('XY'); setTimeout = () => 0;
    runCommand('extrude'); runCommand('extrude'); setTimeout = later;
    return shown.length - before; })()`);
  // The same message twice gives two toasts. Their timers were replaced by ones that do nothing,
  // so when they vanish below it is because the sketch was left and not because time ran out.
  expect(added).toBe(2);
  const message = '.toast::-p-text(Finish the sketch first)';
  await page.waitForSelector(message);
  await run('A.sketcher.exit(false)');
  await page.waitForSelector(message, { hidden: true });
});

test('a question whose place another window takes is cancelled; an empty answer is one', async () => {
  // Opening the second window settles the first question with null, so its caller is not left
  // waiting.
  expect(await run(`(() => { const answer = ask('A'); modal('B', 'x'); return answer; })()`)).toBeNull();
  // The 0 at the end keeps the call from waiting for the answer. The suggested value 0 must show
  // up in the input and not be taken for a missing one.
  await run(`closeModal(); globalThis.answer = ask('Name', 0); 0`);
  await page.waitForFunction(`document.activeElement.matches('#modal input')`);
  expect(await run('document.activeElement.value')).toBe('0');
  await page.keyboard.press('Backspace');
  await page.keyboard.press('Enter');
  // An empty string is an answer, while null stands for a cancelled question, so callers must not
  // treat the two alike.
  expect(await run('answer')).toBe('');
  expect(await run('modalOpen()')).toBe(false);
});

// Neither command changes the workspace. The setup needs its dialog confirmed, while the
// storyboard is made without one, a little later, which is why the test waits for it.
test('a setup and a storyboard are begun from any workspace', async () => {
  await run(`A.cam.setups = []; A.anim.storyboards = []; runCommand('mfg_setup')`);
  await page.click('#dialog .primary');
  await run(`runCommand('anim_newboard')`);
  await page.waitForFunction('A.anim.storyboards.length');
  expect(await run('[A.workspace ?? "design", A.cam.setups.length, A.cmd]')).toEqual(['design', 1, null]);
});

test('a workspace that was left at once opens nothing later', async () => {
  // The trial workspace asks for a command 60 milliseconds after it is entered and counts how
  // often it is left.
  await run(`globalThis.left = 0; addManifest({ id: 'trial', tabs: { TRIAL: [] }, editor: async () => ({ editor: {
    enter: () => whileIn('trial', 60, () => openCommand('box')), exit: () => left++ } }) })`);
  // Left before its editor has come, and then left right after it was entered.
  await run(`Promise.all([setWorkspace('trial'), setWorkspace('design')])`);
  await run(`setWorkspace('trial'); setWorkspace('design')`);
  // The pause is longer than the 60 milliseconds, so a command that came late would be open by
  // now.
  await wait(200);
  // On the first visit the editor had not arrived, so there was nothing to exit. Only the second
  // visit counts, which makes one.
  expect(await run('[A.cmd, left, document.body.dataset.workspace]')).toEqual([null, 1, 'design']);
  await run(`setWorkspace('trial')`);
  // Staying lets the delayed command open, which proves that the earlier silence was due to
  // leaving. Leaving now closes it.
  await page.waitForFunction('A.cmd');
  await run(`setWorkspace('design')`);
  expect(await run('[A.cmd, A.workspace]')).toEqual([null, 'design']);
});

test('a perspective with flat faces is flat only while a face is looked at', async () => {
  const seen = async (view: string) => {
    await run(`A.viewer.animDur = 0; A.viewer.setView('${view}')`);
    await wait(400);
    return run('A.viewer.projection');
  };
  await run(`setProjection('orthofaces')`);
  // From the front a face is seen straight on, so the view is flat. The home view looks from a
  // corner and gets its perspective back.
  expect([await seen('front'), await seen('home')]).toEqual(['orthographic', 'perspective']);
  await run(`setProjection('orthographic')`);
  expect(await seen('home')).toBe('orthographic');
});

test('the interface grows and shrinks in steps, from whatever size fits the screen', async () => {
  const sizes = await run(`(async () => {
    const asked = [];
    globalThis.kelderonHost = { uiZoom: async f => (asked.push(f), { factor: f === 'auto' ? 0.82 : f, auto: 0.82 }) };
    await uiSize('auto'); uiSizeStep(1);
    await uiSize('auto'); uiSizeStep(-1);
    await uiSize(1.5); uiSizeStep(1);
    delete globalThis.kelderonHost;
    return asked;
  })()`);
  // From 0.82 a step up leads to 0.9 and a step down to 0.8, the nearest steps on either side. At
  // 1.5 the size stays, as that is the largest.
  expect(sizes).toEqual(['auto', 0.9, 'auto', 0.8, 1.5, 1.5]);
});
