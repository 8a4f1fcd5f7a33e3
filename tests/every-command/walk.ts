// Every entry of every toolbar and menu is chosen in its workspace, and cancelled. The windows that open refuse
// what is no number.
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Program, startProgram } from '../program';
import { enter, makeWholeDesign } from '../whole-design';

let program: Program;
let design: string;
const run = (code: string): Promise<any> => program.page.evaluate(code);
const loading = new Set<unknown>();

beforeAll(async () => {
  program = await startProgram();
  const { page } = program;
  await page.setViewport({ width: 1920, height: 500 });
  await run('__V.animDur = 0; __V.sharpness = 0.1');
  await makeWholeDesign(program);
  design = await run('__T.docJSON()');
  await page.evaluate(menuWalker);
  page.on('request', request => request.resourceType() === 'script' && loading.add(request));
  for (const end of ['requestfinished', 'requestfailed'] as const)
    page.on(end, request => loading.delete(request));
});
afterAll(() => program?.stop());

/** The button that is pressed first, then the place of each entry in its menu. */
type Way = { name: string; opener: string; places: number[]; greyed: boolean };

/** In the page. */
function menuWalker() {
  const items = () => [
    ...([...document.querySelectorAll('.menu')].at(-1)?.querySelectorAll<any>('.item') ?? []),
  ];
  const close = () => document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  function choose(opener: string, [first, ...places]: number[]) {
    close();
    document.querySelectorAll<HTMLElement>(opener)[first].click();
    for (const place of places) {
      const item = items()[place];
      if (item.entry.sub) item.dispatchEvent(new PointerEvent('pointerenter'));
      else item.click();
    }
  }
  function below(opener: string, places: number[], name: string): Way[] {
    choose(opener, places);
    const entries = items().map(item => item.entry);
    close();
    return entries.flatMap(({ label, sub, na, check }, i) => {
      const way = {
        name: `${name} › ${label}`,
        opener,
        places: [...places, i],
        greyed: !!na && check === undefined,
      };
      return sub ? below(opener, way.places, way.name) : [way];
    });
  }
  const menus = (opener: string) =>
    [...document.querySelectorAll<HTMLElement>(opener)].flatMap((button, i) =>
      below(opener, [i], button.innerText.trim() || button.title || button.ariaLabel!),
    );
  /** A button counts where no menu has its command. */
  function toolbar(): Way[] {
    const listed = menus('#panels .tlabel');
    const buttons = [...document.querySelectorAll('#panels .tool')].map(({ ariaLabel, ariaDisabled }, i) => {
      return { name: ariaLabel!, opener: '#panels .tool', places: [i], greyed: !!ariaDisabled };
    });
    return [...listed, ...buttons.filter(({ name }) => !listed.some(way => way.name.endsWith(`› ${name}`)))];
  }
  const refuses = (box: HTMLInputElement, text: string) => {
    box.value = text;
    box.dispatchEvent(new InputEvent('input', { bubbles: true }));
    return box.ariaInvalid === 'true';
  };
  /** Boxes for a figure that take something else. What is refused stays there: nothing of it may be stored. */
  function credulous() {
    const boxes = [...document.querySelectorAll<HTMLInputElement>('#modal .well input, #dialog .well input')];
    // All are looked at before anything is typed, or a long table is laid out anew for each of them.
    const figures = boxes.flatMap(box => {
      const unit = box.closest('.well')!.querySelector('.unit')?.textContent.trim();
      // Longer ones are part numbers, and a fuse may be called by one.
      const isFigure = unit || (/^[\d.,]{1,6}$/.test(box.value) && box.id !== 'mt-fuseSize');
      return isFigure && box.offsetParent && !box.disabled ? [{ box, unit }] : [];
    });
    return figures.flatMap(({ box, unit }) => {
      const taken = [...(unit ? ['4 lb'] : []), 'qq'].filter(text => !refuses(box, text));
      return taken.map(text => `"${text}" is taken for ${box.closest('.field, tr')?.textContent.trim()}`);
    });
  }
  Object.assign(globalThis, { walker: { choose, menus, toolbar, credulous } });
}

/** A window that is fetched when its command runs has come, and so have toolpaths that it asked for. */
async function settled() {
  await program.page.waitForFunction(
    () => !document.getElementById('status')?.textContent?.startsWith('Generating toolpaths…'),
  );
  // What a stopped job was fetching never comes.
  let frames = 100;
  do await run('new Promise(requestAnimationFrame)');
  while (loading.size && frames--);
  loading.clear();
}

/** What is selected behind a dialog of the solid model is not for the keys. */
async function pressStrayKeys() {
  const isOpen = await run(`(() => {
    if (!__A.cmd || __A.workspace || __A.mode !== 'model') return false;
    document.activeElement.blur();
    __A.selection = __A.result.bodies.slice(0, 1).map(({ key }) => ({ kind: 'body', body: key }));
    return true;
  })()`);
  for (const key of isOpen ? (['Delete', 'Backspace', 'Space'] as const) : [])
    await program.page.keyboard.press(key);
}

const PLACE = `[__A.workspace ?? 'design', __A.mode, document.querySelector('#tabs [aria-selected=true]')?.innerText].join()`;
const OPEN = `!!(__A.cmd || __A.mode === 'pickPlane' || document.querySelector('#modal, dialog[open], .menu'))`;
/**
 * In the file, but no change: which sheet is on show, whether a toolpath has been worked out, by what the bodies of a
 * form are known since it was built, a list that is still empty.
 */
const UNCHANGED = ['ctSheet', 'dirty', 'piecePlaces', 'pieceNames', 'firstPieces'];
const DOCUMENT = `Object.entries(__T.withoutThumb()).map(([name, part]) => JSON.stringify({ [name]: part }, (key, value) =>
  ${JSON.stringify(UNCHANGED)}.includes(key) || (key && typeof value === 'object' && !Object.keys(value ?? {}).length) ? undefined : value))`;

async function cancel() {
  await run(`document.querySelector('#scripts:not([hidden]) [title=Close]')?.click()`);
  // Escape also puts a tool away; but it finishes a form.
  for (let left = 5, open = await run(`${OPEN} || __A.mode !== 'form'`); open; open = await run(OPEN)) {
    if (!left--) throw new Error('Escape does not close it');
    await program.page.keyboard.press('Escape');
    await settled();
  }
}

/** They do their work at once, with nothing to cancel. */
// biome-ignore format: by workspace
const AT_ONCE = new Set([
  'New Design', 'New Electronics Design', 'New Electronics Library', 'Create Version',
  'Motion Study', 'Subdivide', 'Smooth', 'Interpolate', 'Make Uniform',
  'New Storyboard', 'Restore Home', 'Create View Action',
  'Push to 3D PCB', 'Ripup All',
  'New Panel', 'Duplicate Panel', 'Delete Panel', '1-Pole Breaker', '2-Pole Breaker', '3-Pole Breaker',
  'New Sheet', 'New Structured Text Routine', 'Switch Ladder Style', 'Motor Circuit', 'New Sequential Function Chart',
  'SFC Add Step', 'New Function Block Diagram', 'New Operator Screen (HMI)', 'New Function Block (make your own instruction)',
  'Parts Catalog', 'Bill of Materials', 'Heat Load', 'Cable Schedule', // a project gets its starting values from them
  'Clone Study', 'Automatic Contacts', 'Manual Contacts', 'Contact Pressure',
  'Parts List',
]);
/** They lead out of the window, or change how it is laid out. */
const OUTSIDE = /User Guide|Full Screen|Interface size|Default Layout|Show Data Panel/;

/** Its sizes are written as on paper, such as a5 or 6 x 50. */
const TAKES_WORDS = 'Weld Symbol';

const done = new Set<string>();

async function tryAll(list: string, arrive: () => Promise<unknown>) {
  await arrive();
  const [place, ways]: [string, Way[]] = await run(`[${PLACE}, ${list}]`);
  expect(ways).not.toEqual([]);
  const complaints: string[] = [];
  let before = await run(DOCUMENT);
  for (const { name, opener, places, greyed } of ways) {
    const label = name.split(' › ').at(-1)!;
    // Most entries stand on several tabs; those that create may share only their name.
    const key = name.startsWith('CREATE') ? `${place} ${label}` : `${place.split(',', 2)} ${label}`;
    if (done.has(key) || OUTSIDE.test(name)) continue;
    done.add(key);
    if (greyed && opener.startsWith('#panels')) complaints.push(`${place}: ${name} is greyed`);
    await run(`walker.choose('${opener}', [${places}])`);
    await settled();
    const taken: string[] = label === TAKES_WORDS ? [] : await run('walker.credulous()');
    complaints.push(...taken.map(words => `${place}: ${name}: ${words}`));
    await pressStrayKeys();
    await cancel().catch(error => complaints.push(`${place}: ${name}: ${error.message}`));
    const [now, after] = await run(`[${PLACE}, ${DOCUMENT}]`);
    const changed = (after as string[]).find((part, i) => part !== before[i]);
    if (changed && !AT_ONCE.has(label)) complaints.push(`${place}: ${name} changes ${changed.slice(0, 30)}`);
    if (!changed && now === place) continue;
    await arrive();
    before = await run(DOCUMENT);
  }
  return complaints;
}

async function afresh(workspace: string, then = '') {
  await run(`if (__A.mode === 'form') __T.run('fm_finish'); __T.loadDoc(${JSON.stringify(design)})`);
  await enter(program, workspace);
  await run(`(async () => { ${then} })()`);
  await settled();
}

async function tryTabs(workspace: string, then = '', first = 0) {
  await afresh(workspace, then);
  const complaints: string[] = [];
  const tabs = (await program.page.$$('#tabs .tab')).length;
  for (let tab = (first + tabs) % tabs; tab < tabs; tab++)
    complaints.push(
      ...(await tryAll('walker.toolbar()', async () => {
        await afresh(workspace, then);
        await run(`document.querySelectorAll('#tabs .tab')[${tab}].click()`);
      })),
    );
  return [...complaints, ...(await program.faults())];
}

/** A workspace, what is done there first, and the tab to begin with. */
export type Place = [name: string, workspace: string, then?: string, firstTab?: number];
export const LAST = -1;

export const testToolbars = (places: Place[]) =>
  test.each(places)('the toolbar of %s', async (_, workspace, then = '', firstTab = 0) => {
    expect(await tryTabs(workspace, then, firstTab)).toEqual([]);
  });

export const testMenus = () =>
  test('the menus of the window', async () => {
    const list = `['#filebutton', '.appbar [data-menu]:not(#filebutton, .more)', '.navbar [data-menu]'].flatMap(walker.menus)`;
    expect([...(await tryAll(list, () => afresh('design'))), ...(await program.faults())]).toEqual([]);
  });
