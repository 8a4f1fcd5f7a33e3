// SVG, DXF and DWG files as a new sketch, or in the open one.
import { DamagedFile } from '../document/design-file/losses';
import { freeFeatureName } from '../document/names';
import { html, nothing } from 'lit-html';
import { extensionOf, fileName } from '../../base/file-names';
import type { Vec2 } from '../../base/vec';
import { dxfToEntities, joinEnds, type LeftOut, sayLeftOut, svgToEntities } from '../../engine/importers';
import { arrange, looseEnds } from '../../engine/arrange';
import { scaledEnt } from '../../engine/sketchcore';
import type { SketchEntity } from '../../engine/sketchcore/types';
import { field, form } from '../../ui/form';
import { numberField, numberIn } from '../../ui/number-field';
import { endsMarked, looseText } from '../display/loose-ends';
import { A } from '../state';
import { serviceOf } from '../workspace/services';
import { insertAndShow } from './models';
import { type PickedFile, pickBinary, stemOf, textOf } from './pick';
import { chosenPlane, planeField } from './planes';

const SCALE = { unit: '×', lengths: true, zero: 1 };
const KINDS = {
  svg: { title: 'INSERT SVG', filter: { name: 'SVG files', extensions: ['svg'] } },
  dxf: { title: 'INSERT DXF / DWG', filter: { name: 'DXF / DWG files', extensions: ['dxf', 'dwg'] } },
};

export async function insertVector(kind: keyof typeof KINDS): Promise<void> {
  const file = await pickBinary(KINDS[kind].filter);
  if (!file) return;
  const leftOut: LeftOut = new Map();
  const entities = await curvesIn(file, kind, leftOut).catch((cause: Error) => {
    throw new DamagedFile(`Could not read the file: ${cause.message}`, { cause });
  });
  if (!entities) return;
  const name = fileName(file.path);
  if (!entities.length)
    throw new Error(`No shapes found in ${name}${leftOut.size ? `. ${sayLeftOut(leftOut)}` : ''}`);
  const ends = openEnds(entities);
  const isOpen = A.mode === 'sketch';
  const where = isOpen
    ? 'They go into the open sketch, selected, so that you can move them.'
    : 'They go into a new sketch you can edit, extrude or emboss.';
  const rows = html`
    ${isOpen ? nothing : planeField()} ${field('Scale', numberField('insert-scale', 1, SCALE))}
    <div class="message info">${entities.length} curves found in ${name}. ${where}</div>
    ${openNote(ends)}
    ${leftOut.size ? html`<div class="message warn">${sayLeftOut(leftOut)}</div>` : ''}`;
  form(KINDS[kind].title, rows, () => {
    const factor = numberIn('insert-scale');
    const curves = entities.map(entity => scaledEnt(entity, factor));
    if (isOpen) addToSketch(curves, ends.length > 0);
    else insertSketch(stemOf(name), curves);
  });
}

/** Joins ends that nearly meet, and answers those that stay loose. */
export function openEnds(entities: SketchEntity[]): Vec2[] {
  joinEnds(entities);
  return looseEnds(arrange(entities));
}

export const openNote = (ends: Vec2[]) =>
  ends.length ? html`<div class="message warn">${looseText(ends)}</div>` : nothing;

/** As one step to undo in the sketch. */
function addToSketch(curves: SketchEntity[], marksEnds: boolean): void {
  const { sketcher } = A;
  sketcher.push();
  sketcher.marksEnds ||= marksEnds;
  sketcher.ents.push(...curves);
  sketcher.setTool('select');
  sketcher.sel = new Set(curves.map(({ id }) => id));
  sketcher.analyze();
  sketcher.render();
}

async function curvesIn(file: PickedFile, kind: string, leftOut: LeftOut): Promise<SketchEntity[] | null> {
  if (kind === 'svg') return svgToEntities(textOf(file), leftOut);
  const isDwg = extensionOf(file.path) === 'dwg';
  const own = isDwg ? [] : dxfToEntities(textOf(file), leftOut);
  if (own.length) return own;
  const cadToSketch = await serviceOf('drafting', 'cadToSketch');
  leftOut.clear();
  return cadToSketch(file.base64, isDwg, leftOut);
}

/** On the plane that is chosen in the open window. */
export function insertSketch(name: string, entities: SketchEntity[]): void {
  const chosen = chosenPlane();
  const { o, x, n } = (typeof chosen === 'object' && A.result.planes[chosen.ref]) || {};
  const id = A.nid('sk');
  if (openEnds(entities).length) endsMarked.add(id);
  void insertAndShow({
    type: 'sketch',
    id,
    name: name || freeFeatureName('Sketch', 'sketch'),
    plane: typeof chosen === 'string' ? chosen : structuredClone({ ...chosen, o, x, n }),
    entities,
    constraints: [],
  });
}
