// The controller tree: the simulator's state, the program, the I/O, the other sheets, devices and problems.
import { html, type TemplateResult } from 'lit-html';
import { runCommand } from '../../../app/shell/run';
import { A } from '../../../app/state';
import { counted } from '../../../base/words';
import {
  type ControlSheet,
  dataOf,
  deviceList,
  devicesOf,
  IO_SCHEMES,
  ioList,
  isLadder,
  isProgram,
  namesOf,
  sheetsOf,
  stProgram,
  tagList,
  wiringOf,
} from '../../../engine/controls';
import type { WiringIssue } from '../../../engine/panel';
import { toast } from '../../../ui/messages';
import { isLinked, kindOf, on, ui } from '../core';
import { ctProps } from '../dialogs/properties';
import { adder, drawRows, folder, menuAdder, type TreeRow } from './rows';
import './tree.css';

/**
 * Bounds the rows drawn for devices; the folder's note still gives the full count.
 */
const MOST_DEVICES = 200;
/**
 * Returns a handler, so the command runs on the click and not while the tree is being built.
 */
const run = (id: string) => () => runCommand(id);
/**
 * Such a sheet is listed under Function Blocks, and tasks leaves it out of the routines.
 */
const isBlock = (sheet: ControlSheet) => sheet.kind === 'st' && !!stProgram(sheet).fb;
/**
 * A sheet may have no kind; it then counts as an empty one, which is not in the list.
 */
const isDrawing = ({ kind = '' }: { kind?: string }) => ['power', 'io', 'layout', 'cover'].includes(kind);

/**
 * A paused run still has a simulator, so its absence is tested first and only then the pause.
 */
function modeCard(): TemplateResult {
  const { sim } = ui;
  const [look, title] = !sim ? ['', 'OFFLINE'] : sim.paused ? ['pause', 'PAUSED'] : ['run', 'RUN'];
  const tip = sim
    ? 'The simulator is running your program. Click to stop.'
    : 'Nothing is running. Click to run your program in the simulator.';
  return html`
    <button id="ctMode" class=${look} title=${tip} @click=${run('ct_run')}>
      <i></i><b>${title}</b><small class="faint">${isLinked() ? 'easyE4 linked' : 'No PLC linked'}</small>
      <span class="dim">${sim ? 'Running in the simulator' : 'Click to run in the simulator'}</span>
    </button>`;
}

function deleteSheet(sheet: ControlSheet): void {
  const { proj } = ui;
  // Refusing the last sheet also guarantees that there is a first one to open below.
  if (proj.sheets.length === 1) return void toast('A drawing keeps at least one sheet');
  // The undo step has to be taken while the sheet is still in the project.
  ui.snap();
  proj.sheets = proj.sheets.filter(({ id }) => id !== sheet.id);
  ui.open(proj.sheets[0]);
}

function sheetRow(sheet: ControlSheet): TreeRow {
  const { icon, note } = kindOf(sheet);
  // A period that is missing, zero or negative adds nothing; one of 100 puts "every 100 ms · "
  // before the note of the sheet's kind.
  const period = isProgram(sheet) && sheet.period && sheet.period > 0 ? `every ${sheet.period} ms · ` : '';
  // ctProps is not told which sheet is meant, so the sheet is opened first.
  const edit = () => {
    ui.open(sheet);
    ctProps();
  };
  return {
    label: sheet.name,
    icon,
    note: period + note(sheet),
    selected: sheet.id === ui.sheet.id,
    click: () => ui.open(sheet),
    edit,
    menu: [
      { label: 'Properties…', run: edit },
      '-',
      { label: 'Delete', icon: 'delete', run: () => deleteSheet(sheet) },
    ],
  };
}

/**
 * The rows are built in a function that folder is handed, with the row for adding at the end. The
 * note falls back on the number of sheets, which does not count that last row.
 */
const sheetFolder = (
  key: string,
  label: string,
  sheets: ControlSheet[],
  add: TreeRow,
  note: string | number = sheets.length,
) => folder(key, label, note, () => [...sheets.map(sheetRow), add]);

function tasks(): TreeRow {
  // Function blocks are taken out here because they have a folder of their own.
  const routines = ui.proj.sheets.filter(sheet => isProgram(sheet) && !isBlock(sheet));
  const add = menuAdder('New routine', [
    { label: 'Ladder routine', run: run('ct_newsheet') },
    { label: 'Structured Text routine', run: run('ct_newst') },
    { label: 'Function Block Diagram', run: run('fb_new') },
    { label: 'Sequential Function Chart', run: run('sf_new') },
  ]);
  const program = sheetFolder('prog', 'MainProgram', routines, add, counted(routines.length, 'routine'));
  return folder('tasks', 'Tasks', '', () => [
    { label: 'MainTask', icon: 'ct_run', note: 'continuous', rows: () => [program] },
  ]);
}

function ioConfiguration(): TreeRow {
  const [points, { ioScheme = '' }, click] = [ui.cached(ioList), ui.proj, run('ct_io')];
  if (!points.length)
    return folder('ioc', 'I/O Configuration', 'not set', () => [adder('Give the devices addresses', click)]);
  // Undefined when no scheme is chosen or the name is unknown; the label then falls back on
  // "Controller" and the cards show no limit.
  const scheme = IO_SCHEMES[ioScheme];
  const holder = ioScheme === 'slc' ? 'card' : 'module';
  const [inputs, outputs] =
    ioScheme === 'easy'
      ? ['Inputs I1–I8', 'Outputs Q1–Q4']
      : [`Slot 1: input ${holder}`, `Slot 2: output ${holder}`];
  // With a limit of 8 and 9 points the note reads "9 of 8 used" and the alarm "too many". At
  // exactly 8 there is no alarm, and without a limit just the count is shown.
  const card = (label: string, dir: string, most?: number): TreeRow => {
    const n = points.filter(point => point.dir === dir).length;
    const alarm = most && n > most ? 'too many' : '';
    return { label, icon: 'ct_io', note: most ? `${n} of ${most} used` : `${n} used`, alarm, click };
  };
  return folder('ioc', 'I/O Configuration', `${points.length} points`, () => [
    { label: scheme?.name.split(' (')[0] ?? 'Controller', icon: 'ct_plclink', click },
    card(inputs, 'IN', scheme?.maxIn),
    card(outputs, 'OUT', scheme?.maxOut),
  ]);
}

function showDevice(tag: string): void {
  const [all, names] = [devicesOf(ui.proj), ui.cached(namesOf)];
  // An exact tag wins over a match by device name, which is tried on all devices only after the
  // first search fails. Of several matches the first is shown.
  const found = all.find(({ e }) => e.tag === tag) ?? all.find(({ e }) => names.deviceOf(e.tag) === tag);
  if (!found) return;
  // The sheet on show is switched before the device is pointed out on it, and the refresh comes
  // last to draw both.
  A.ctSheet = found.sheet.id;
  ui.pointOut(found);
  ui.refresh();
}

function devices(): TreeRow {
  const list = ui.cached(deviceList);
  return folder('devs', 'Devices', list.length, () =>
    list.slice(0, MOST_DEVICES).map(({ tag, desc, lines }) => ({
      label: tag || '(no tag)',
      icon: 'ct_no',
      note: [desc, lines.join(', ')].filter(Boolean).join(' · '),
      // The tag itself is passed, not the label, which for an empty tag reads "(no tag)".
      click: () => showDevice(tag),
    })),
  );
}

/** On the line with the selected device, which is still being drawn. */
function isInHand({ unfinished, sheet, r = -1 }: WiringIssue): boolean {
  // An issue without a row has -1, which matches no row of a rung, so it stays in the list.
  if (!unfinished || !ui.sel || !isLadder(ui.sheet) || ui.sheet.id !== sheet) return false;
  const { rungs } = wiringOf(ui.sheet);
  // The two need not share a row, only a rung: with rows 4 and 5 in one rung, an issue on 4 is in
  // hand while the selection is on 5.
  return rungs.some(({ rows }) => rows.includes(r) && rows.includes(ui.sel!.r));
}

/**
 * Joins the issues of the analysis with those of the finders registered in on.problems. Only the
 * latter are sifted by isInHand, so a line still being drawn does not raise them. With nothing
 * found the Check row is left out altogether.
 */
function problems(): TreeRow[] {
  const others = on.problems.flatMap(find => ui.cached(find));
  const found = [...ui.analysis.issues, ...others.filter(issue => !isInHand(issue))];
  const rows = found.map(({ msg }): TreeRow => ({ label: msg, icon: '', look: 'problem' }));
  return rows.length ? [{ label: `Check (${rows.length})`, icon: 'warn', rows: () => rows }] : [];
}

/**
 * Builds the whole tree from the present state on each call. The root's rows are a function, as
 * are those of the folders, so the row drawing decides when to ask for them.
 */
export function renderCtBrowser(): TemplateResult {
  const { proj } = ui;
  const { types, vars } = dataOf(proj);
  const declared = types.size ? `${types.size} · ${vars.size} declared` : 'none yet';
  const newDrawing = menuAdder('New drawing', ['ct_motor', 'ct_iosheet', 'ct_layout', 'ct_cover']);
  const rows = (): TreeRow[] => [
    {
      label: 'Controller Tags',
      icon: 'ct_tags',
      note: ui.cached(tagList).length,
      // ct_tags toggles the window, so it is run only when the window is closed; otherwise a click
      // here would shut it.
      click: () => ui.tagsOn || runCommand('ct_tags'),
    },
    { label: 'Data Types', icon: 'ct_data', note: declared, click: run('ct_data') },
    tasks(),
    ioConfiguration(),
    sheetFolder(
      'blocks',
      'Function Blocks',
      proj.sheets.filter(isBlock),
      adder('New function block', run('ct_newfb')),
    ),
    sheetFolder('screens', 'Operator Screens', sheetsOf(proj, 'hmi'), adder('New screen', run('hm_screen'))),
    sheetFolder('machines', 'Machines', sheetsOf(proj, 'machine'), adder('New machine', run('mc_new'))),
    sheetFolder('draw', 'Panel Drawings', proj.sheets.filter(isDrawing), newDrawing),
    devices(),
    ...problems(),
  ];
  const root: TreeRow = { label: `Controller ${proj.name}`, icon: 'ct_plclink', look: 'root', rows };
  return html`<div class="ct-tree">${modeCard()}${drawRows([root])}</div>`;
}
