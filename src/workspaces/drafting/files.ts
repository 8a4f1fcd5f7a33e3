// A drawing begins, is opened, saved, or sent to a sketch of the design.
import { freeFeatureName } from '../../app/document/names';
import { html, nothing } from 'lit-html';
import { orSay } from '../../app/document/say';
import { DamagedFile } from '../../app/document/design-file/losses';
import { markChanged } from '../../app/document/title';
import { exportFile } from '../../app/document/write';
import { savedWords } from '../../app/exporters/dwg';
import { insertSketch, openEnds, openNote } from '../../app/insert/artwork';
import { pickBinary } from '../../app/insert/pick';
import { planeField } from '../../app/insert/planes';
import { runJob } from '../../app/jobs';
import { A } from '../../app/state';
import { setWorkspace, showWorkspace } from '../../app/workspace/switch';
import { fromBase64 } from '../../base/base64';
import { cleanName, extensionOf, fileName } from '../../base/file-names';
import { PAPER } from '../../base/paper';
import type { Vec2 } from '../../base/vec';
import { counted } from '../../base/words';
import { blankDraft } from '../../engine/draft/document';
import { type PdfOptions, pdf } from '../../engine/draft/pdf';
import { sizeOf } from '../../engine/draft/strokes';
import { svg } from '../../engine/draft/svg';
import { draftSketchEnts } from '../../engine/draft/to-sketch';
import type { Draft } from '../../engine/draft/types';
import { readCad } from '../../engine/dwg/read-cad.job';
import { type CadFormat, DWG_VERSIONS, SIMPLER, type WriteOptions } from '../../engine/dwg/types';
import { writeCad } from '../../engine/dwg/write-cad.job';
import { missingSignsWords } from '../../engine/sketchcore';
import { choice, field, form, typed } from '../../ui/form';
import { confirmWindow, toast } from '../../ui/messages';
import { numberIn } from '../../ui/number-field';
import type { Option } from './colors';
import type { DraftUI } from './command-line';

/**
 * The one list of formats that can be written. `Format` is derived from it, so a name added here
 * widens the type too.
 */
export const FORMATS = ['dwg', 'dxf', 'pdf', 'svg'] as const;
export type Format = (typeof FORMATS)[number];
export type SaveOptions = WriteOptions & PdfOptions;

/**
 * What `draftOpenData` answers once a file has been opened. The objects that were left out because
 * of damage are counted under `skipped` as well, although the messages list them apart.
 */
export interface DraftOpenSummary {
  objects: number;
  layers: number;
  blocks: number;
  /** How many of each kind were left out. */
  skipped: Record<string, number>;
  /** How many of each kind came in simpler than they were. */
  simpler: Record<string, number>;
}

/** What drafters call the American sizes. */
const CALLED = new Map([
  ['ANSI A', 'Letter (8.5 × 11 in)'],
  ['ANSI B', 'Tabloid / ANSI B (11 × 17 in)'],
  ['ANSI C', 'ANSI C (17 × 22 in)'],
  ['ANSI D', 'ANSI D (22 × 34 in)'],
]);
/** Landscape. */
const DRAFT_PAGES: Record<string, Vec2> = Object.fromEntries(
  Object.entries(PAPER).flatMap(([name, size]) =>
    name === 'ANSI E' ? [] : [[CALLED.get(name) ?? name, size]],
  ),
);

/** False when the switch was refused, as it is while a sketch is open. */
export function onBoard(): boolean {
  if (A.workspace !== 'drafting') showWorkspace('drafting');
  return A.workspace === 'drafting';
}

/**
 * Puts another drawing on the board. The document is swapped before the reset and the fit, as both
 * have to work on the new drawing. Without a name, a later save falls back on the name of the
 * design.
 */
export function load(ui: DraftUI, draft: Draft, name: string | null = null): void {
  [A.draft, A.draftName] = [draft, name];
  ui.reset();
  ui.zoomExtents();
  markChanged();
}

const contents = (D: Draft) => `${counted(D.ents.length, 'object')} on ${counted(D.layers.length, 'layer')}`;

export async function draftNew(ui: DraftUI): Promise<void> {
  const question =
    'Start a new, empty 2D drawing? The one that is open now is cleared (save it as DWG first if you want to keep it).';
  // An empty drawing has nothing to lose, so it is replaced without a question.
  if (ui.D.ents.length && !(await confirmWindow('NEW DRAWING', question, 'Start new'))) return;
  if (onBoard()) load(ui, blankDraft(A.units));
}

export const readData = (base64: string, format: CadFormat, label: string) =>
  runJob(readCad, { bytes: fromBase64(base64), format }, { label });

/**
 * Adds two tallies kind by kind: 2 lines together with 1 line and 3 arcs make 3 lines and 3 arcs.
 * A kind found in only one of them counts as zero in the other.
 */
const addedUp = (a: Record<string, number>, b: Record<string, number>) =>
  Object.fromEntries(Object.keys({ ...a, ...b }).map(kind => [kind, (a[kind] ?? 0) + (b[kind] ?? 0)]));

/** The drawing that is open stays until the new one has been read. */
export async function draftOpenData(
  ui: DraftUI,
  path: string,
  base64: string,
  asks = true,
): Promise<DraftOpenSummary | null> {
  const name = fileName(path);
  const question = `Open ${name} in place of the 2D drawing that is open now?`;
  // A function and not a stored answer, because it may be asked twice and must look at the drawing
  // as it is at that moment. It agrees at once when questions are switched off or the drawing is
  // empty.
  const mayReplace = async () =>
    !asks || !ui.D.ents.length || confirmWindow('OPEN DRAWING', question, 'Open');
  if (!(await mayReplace())) return null;
  // Remembered so that edits made during the reading can be noticed afterwards.
  const before = ui.revision;
  toast(`Opening ${name}…`);
  // Any extension other than dwg is read as DXF. A failure is turned into words for the user, with
  // the first error kept as the cause.
  const read = await readData(base64, extensionOf(name) === 'dwg' ? 'dwg' : 'dxf', `Opening ${name}`).catch(
    cause => {
      // Sorted by the wording of the error, so a reader that phrases a version problem differently
      // would end up under the general reason.
      const reason = /version|not supported|AC10/i.test(cause.message)
        ? 'this DWG version is not supported (release 14 up to the 2018 format are)'
        : 'the file could not be read';
      throw new DamagedFile(`Could not open ${name} — ${reason}`, { cause });
    },
  );
  // Nothing came back from the job, or the switch to the board was refused. The open drawing is
  // still untouched at this point.
  if (!read || !onBoard()) return null;
  // A large file takes a while, and the board can be drawn on.
  if (ui.revision !== before && !(await mayReplace())) return null;
  const { draft, foreignUnit, skipped, damaged, simpler, paper, attributes } = read;
  // The extension is dropped because saving adds its own: plan.dwg is held as plan and can be
  // written as plan.dxf.
  load(ui, draft, name.replace(/\.(dwg|dxf)$/i, ''));
  const kinds = Object.entries(skipped).map(([kind, count]) => `${count} ${kind}`);
  const leftOut = kinds.length ? ` (left out, no place in a 2D drawing: ${kinds.join(', ')})` : '';
  const plain = Object.entries(simpler).map(([kind, count]) => `${count} ${kind} (${SIMPLER[kind]})`);
  const simplified = plain.length ? `. Came in simpler: ${plain.join(', ')}` : '';
  // Dimensions that came in as inserts without the data to measure them again.
  const pictures = draft.ents.filter(e => e.t === 'insert' && e.isDim && !e.dim).length;
  const unmeasured = pictures
    ? `. ${counted(pictures, 'dimension')} of a kind that is kept as a picture`
    : '';
  const onPaper = paper
    ? `. ${counted(paper, 'object')} on its paper sheets left out: only the model opens`
    : '';
  const filledIn = attributes
    ? `. ${counted(attributes, 'attribute')} of blocks became ${attributes > 1 ? 'texts' : 'a text'} of ${attributes > 1 ? 'their' : 'its'} own`
    : '';
  toast(`Opened ${name}: ${contents(draft)}${leftOut}${simplified}${unmeasured}${filledIn}${onPaper}`);
  if (foreignUnit)
    toast(
      `${name} is in ${foreignUnit.name}, which 2D drafting does not have: its numbers stay, and count as millimetres. SCALE all of it by ${foreignUnit.mm} for its true size`,
      'err',
    );
  // Told in a message of its own and as an error: these objects were lost to damage, while the
  // skipped ones merely have no place in a flat drawing.
  const lost = Object.entries(damaged).map(([kind, count]) => `${count} ${kind}`);
  if (lost.length) toast(`${name} is damaged in places. Left out: ${lost.join(', ')}`, 'err');
  return {
    objects: draft.ents.length,
    layers: draft.layers.length,
    blocks: Object.keys(draft.blocks).length,
    skipped: addedUp(skipped, damaged),
    simpler,
  };
}

export async function draftOpen(ui: DraftUI): Promise<void> {
  const file = await pickBinary({ name: 'DWG / DXF files', extensions: ['dwg', 'dxf'] });
  // Closing the file window without a choice leaves everything as it is.
  if (file) await draftOpenData(ui, file.path, file.base64);
}

/**
 * What each writer hands back. SVG yields only its content, and the optional parts tell what did
 * not come through whole, so that `draftWrite` can warn about it.
 */
type Written = { bytes: Uint8Array | string; failed?: number; clipped?: boolean; lostSigns?: string[] };

/**
 * SVG and PDF are made right here, while DWG and DXF go through a job that may answer null. The
 * version is passed on for DWG only, even if the options carry one for another format.
 */
export async function draftBytes(D: Draft, format: Format, options: SaveOptions): Promise<Written | null> {
  if (format === 'svg') return { bytes: svg(D) };
  if (format === 'pdf') return pdf(D, options);
  const version = format === 'dwg' ? options.version : undefined;
  return runJob(
    writeCad,
    { from: D, format, version, dims: options.dims },
    { label: `Writing the ${format.toUpperCase()}` },
  );
}

/** The path written; null when it was cancelled. With `path` nobody is asked. */
export async function draftWrite(
  D: Draft,
  format: Format,
  options: SaveOptions = {},
  path: string | null = null,
) {
  // The first name that is not empty wins: the drawing's, then the design's. If cleaning leaves
  // nothing of it, the file is called Drawing.
  const name = `${cleanName(A.draftName || A.docName || '') || 'Drawing'}.${format}`;
  const made = await draftBytes(D, format, options);
  // The content is made before a place is asked for, so a cancelled job ends here without a file
  // window.
  if (!made) return null;
  const boxes = missingSignsWords(made.lostSigns ?? [], 'on the page');
  if (boxes) toast(boxes, 'err');
  const written = await exportFile({ name, data: made.bytes, path, ...savedWords(format, made.failed) });
  // Being cut off matters only if a file was really written, so a cancelled save is not followed
  // by this warning.
  if (written && made.clipped)
    toast('At this scale the drawing does not fit the page, and is cut off', 'err');
  return written;
}

function pdfWindow(ui: DraftUI, save: (options: SaveOptions) => void): void {
  const papers = Object.keys(DRAFT_PAGES).map((name): Option => [name, name]);
  // Has to match a name in the list of papers exactly, which is why the American size is given in
  // its longer form. Drawings in inches or feet start with it, all others with A3.
  const usual = ['in', 'ft'].includes(ui.D.units) ? 'Tabloid / ANSI B (11 × 17 in)' : 'A3';
  const reduced = [2, 5, 10, 20, 50, 100].map((n): Option => [String(n), `1:${n}`]);
  // The value is how many times larger the drawing is than its picture on paper: 50 stands for
  // 1:50 and 0.5 for 2:1. Zero is reserved for fitting to the page.
  const scales: Option[] = [
    ['0', 'Fit to the page'],
    ['1', '1:1 (full size)'],
    ...reduced,
    ['0.5', '2:1'],
    ['0.2', '5:1'],
  ];
  const turns: Option[] = [
    ['auto', 'Whichever fits best'],
    ['l', 'Landscape (wide)'],
    ['p', 'Portrait (tall)'],
  ];
  const inks: Option[] = [
    ['0', 'Black lines'],
    ['1', 'Layer colours'],
  ];
  const rows = [
    field('Paper', choice('df-paper', papers, usual)),
    field('Turned', choice('df-turn', turns)),
    field('Scale', choice('df-scale', scales)),
    field('Colours', choice('df-inks', inks)),
  ];
  const ok = () => {
    // Pages are listed with the long side first. The extents are taken when Save is pressed, so
    // they belong to the drawing as it is then.
    const [[long, short], [wide, high]] = [DRAFT_PAGES[typed('df-paper')], sizeOf(ui.extents())];
    // On automatic, the page is upright only if the drawing is higher than wide: 200 wide and 300
    // high swaps the sides, while a square one stays landscape.
    const tall = typed('df-turn') === 'auto' ? high > wide : typed('df-turn') === 'p';
    save({
      page: tall ? [short, long] : [long, short],
      scale: numberIn('df-scale'),
      color: typed('df-inks') === '1',
    });
  };
  form('SAVE AS PDF', rows, ok, 'Save');
}

function cadWindow(D: Draft, format: CadFormat, save: (options: SaveOptions) => void): void {
  const isDwg = format === 'dwg';
  // The window shows the label, but the code behind it is what reaches the writer.
  const versions = Object.entries(DWG_VERSIONS).map(([label, code]): Option => [code, label]);
  const dims: Option[] = [
    ['real', 'Editable in other programs'],
    ['lines', 'Plain lines and text'],
  ];
  const rows = html`
    ${isDwg ? field('For', choice('df-version', versions)) : nothing}
    ${field('Dimensions', choice('df-dims', dims))}
    <div class="message info">${contents(D)}, in ${D.units}.
      ${isDwg ? 'The file opens in the common drafting programs, and anything else that reads DWG.' : ''}</div>`;
  const ok = () =>
    save({ version: isDwg ? typed('df-version') : undefined, dims: typed('df-dims') as 'real' | 'lines' });
  form(`SAVE AS ${format.toUpperCase()}`, rows, ok, 'Save');
}

export function draftSave(ui: DraftUI, format: Format): void {
  // Shared by all formats. SVG has nothing to choose and is saved at once without options, while
  // the others pass this function to their window, which calls it on Save.
  const save = (options?: SaveOptions) =>
    void orSay(draftWrite(ui.D, format, options), `Could not write the ${format.toUpperCase()}: `);
  if (!ui.D.ents.length) toast('Nothing to save yet — draw something first');
  else if (format === 'svg') save();
  else if (format === 'pdf') pdfWindow(ui, save);
  else cadWindow(ui.D, format, save);
}

export function draftToSketch(ui: DraftUI): void {
  const [{ D }, selected] = [ui, ui.selected()];
  // A selection is sent alone; with nothing selected, the whole drawing goes. The curves are
  // worked out before the window opens, so the number it shows is the number that arrives.
  const entities = draftSketchEnts(D, selected.length ? selected : D.ents);
  if (!entities.length)
    return void toast('Nothing to send — a sketch takes lines, arcs, circles, ellipses and splines');
  // Tells about ends that do not meet before the user agrees, as an open outline matters for
  // extruding.
  const note = openNote(openEnds(entities));
  const rows = html`
    ${planeField()} ${note}
    <div class="message info">${counted(entities.length, 'curve')} from ${selected.length ? 'what is selected' : 'the whole drawing'}
      go into a new sketch in the Design workspace, ready to extrude.
      ${D.units === 'mm' ? '' : `Sizes are converted from ${D.units}.`}</div>`;
  form('SEND TO A SKETCH', rows, () => {
    void setWorkspace('design');
    // The name is built from the drawing's name and made free, so an earlier sketch from the same
    // drawing keeps its own.
    insertSketch(freeFeatureName(`${A.draftName || 'Drawing'} `, 'sketch'), entities);
    toast('Sketch made from the drawing');
  });
}
