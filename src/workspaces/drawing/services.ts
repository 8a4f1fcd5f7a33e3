// What scripts ask of drawings. Points are in the coordinates of a view, places and offsets on the sheet.
import { scriptChanges } from '../../app/script-services';
import { A } from '../../app/state';
import type { Vec2 } from '../../base/vec';
import { dist, sub } from '../../base/vec2';
import { isDimension, isDrawing, isNote, isView } from '../../engine/drawing/check';
import type { DrawingOptions } from '../../engine/drawing/record';
import type { DrawingView, Measure, NoteContent, Side } from '../../engine/drawing/types';
import { auxView, type BaseOptions, baseView, projectedView, SIDES } from '../../engine/drawing/views';
import { VIEW_DIRS } from '../../engine/hlr';
import { toast } from '../../ui/messages';
import { exportSheet } from './files';
import { drawingOfDesign } from './model';
import { addDrawing, lastDrawing, ui } from './session';

declare module '../../app/script-services' {
  interface ScriptServices {
    drawing: typeof drawing;
  }
}

type ViewOptions = BaseOptions & {
  kind?: string;
  parent?: string;
  angle?: number;
  side?: Side;
  dist?: number;
};

interface DimensionOptions
  extends Partial<Record<'p1' | 'p2' | 'p' | 'at' | 'center' | 'origin', Vec2>>,
    Partial<Record<'radius' | 'offset' | 'x' | 'y' | 'item', number>>,
    Partial<Record<'kind' | 'axis' | 'letter' | 'text' | 'sym' | 'tol', string>> {
  view?: string;
  showOrigin?: boolean;
  machined?: boolean;
  datums?: string[];
}

/** Python's None stands for an option that was left out. */
const given = <T extends object>(options?: T) =>
  Object.fromEntries(Object.entries(options ?? {}).filter(([, value]) => value != null)) as T;

/** Away from the drawings, a script goes on with the one that was shown last. */
function ready(otherwise = 'Create a drawing first'): void {
  if (!ui.shown) {
    const last = lastDrawing();
    if (!last) throw new Error(otherwise);
    ui.take(last);
  }
  ui.catchUp();
}

function viewNamed(id: string | undefined, otherwise: string): DrawingView {
  const view = id === undefined ? ui.d.views[0] : ui.sheet.view(id);
  if (!view && ui.d.views.length)
    throw new Error(`There is no view ${id} — the sheet has ${ui.d.views.map(one => one.id).join(', ')}`);
  if (!view) throw new Error(otherwise);
  return view;
}

function viewOf({
  kind = 'base',
  parent: id,
  angle,
  side = 'right',
  dist = 60,
  ...options
}: ViewOptions): DrawingView {
  const { sheet } = ui;
  if (kind === 'base') {
    const names = [...VIEW_DIRS.keys(), 'flat'];
    if (!names.includes(options.dir ?? 'front'))
      throw new Error(`The direction is one of ${names.join(', ')}`);
    return baseView(sheet, options);
  }
  const parent = viewNamed(id, 'No parent view');
  if (kind === 'aux' || kind === 'auxiliary') return auxView(sheet, parent, Number(angle) || 0, options);
  if (!Object.hasOwn(SIDES, side)) throw new Error(`The side is one of ${Object.keys(SIDES).join(', ')}`);
  const { x0, y0, x1, y1 } = sheet.viewBounds(parent);
  const [right, up] = side.startsWith('iso') ? [1, 1] : SIDES[side];
  const { x = [x0 - dist, parent.x, x1 + dist][right + 1], y = [y0 - dist, parent.y, y1 + dist][up + 1] } =
    options;
  return { ...projectedView(sheet, parent, side, [x, y]), style: options.style ?? parent.style };
}

function measureOf(v: DrawingView, options: DimensionOptions): Measure {
  const { kind, p1 = options.p!, p2 = [NaN, NaN], offset } = options;
  const place = (p: Vec2 = [NaN, NaN]) => ui.sheet.upright(v, p);
  if (kind === 'radius' || kind === 'diameter')
    return { kind, c: options.center!, r: options.radius!, ang: Math.PI / 4, len: offset || 12 };
  if (kind === 'ordinate') {
    const { axis = 'x', origin: o = [0, 0], showOrigin } = options;
    const [offX, offY] = place(o).map(at => at - (offset || 15));
    return { kind, o, p: p1, axis, origin: !!showOrigin, ...(axis === 'x' ? { offY } : { offX }) };
  }
  const [dx, dy] = sub(place(p2), place(p1)).map(Math.abs);
  const [axis, off] = [dx >= dy - 1e-9 ? 'x' : 'y', offset || 12];
  if (kind === 'aligned' || ui.sheet.isPictorial(v)) return { kind: 'aligned', p1, p2, axis, off };
  return {
    kind: 'linear',
    p1,
    p2,
    axis,
    ...(axis === 'x' ? { offY: place(p1)[1] - off } : { offX: place(p1)[0] + off }),
  };
}

function noteOf(
  v: DrawingView,
  { kind, p1, at = p1, item: n, letter, text, machined, sym, tol, datums, ...place }: DimensionOptions,
) {
  const [px, py] = at ? ui.sheet.toSheet(v, at) : [NaN, NaN];
  const content = {
    kind,
    n,
    letter,
    text,
    machined: machined !== false,
    sym,
    tol,
    datums,
    r: 4,
  } as NoteContent;
  return { ...content, view: v.id, at, x: place.x ?? px + 15, y: place.y ?? py + 15 };
}

export const drawing = {
  create(options?: DrawingOptions & { name?: string }) {
    if (!A.result.bodies.length) throw new Error('Make a body first');
    const d = drawingOfDesign(given(options), options?.name);
    if (!isDrawing(d))
      throw new Error('Name, size, scale, units and standard of a drawing are texts, such as scale="1:2"');
    scriptChanges();
    if (!addDrawing(d)) throw new Error('Finish the sketch or form first');
    return { id: d.id, name: d.name, sheet: { ...d.sheet } };
  },

  view(options?: ViewOptions) {
    ready('Create a drawing first (drawing())');
    const view = viewOf(given(options));
    if (!isView(view))
      throw new Error('The place of a view is given in numbers, its scale as a text such as "1:2"');
    scriptChanges();
    ui.addView(view);
    const { id, kind, x, y, aux } = view;
    if (kind === 'base') ui.select(id);
    return aux === undefined ? { id, kind, x, y } : { id, kind: 'auxiliary', x, y, angle: aux };
  },

  dimension(asked?: DimensionOptions) {
    ready();
    const options = given(asked);
    const v = viewNamed(options.view, 'No view');
    if (['balloon', 'datum', 'surface', 'fcf'].includes(options.kind!)) {
      const note = noteOf(v, options);
      if (!isNote({ id: '', ...note }))
        throw new Error(`A ${options.kind} needs the point p1 that it points at`);
      scriptChanges();
      return { id: ui.addNotes(note) };
    }
    const measure = measureOf(v, options);
    if (!isDimension({ id: '', ...measure }))
      throw new Error('A dimension needs its points p1 and p2 as [x, y], or a center and a radius');
    if ('p2' in measure && dist(measure.p1, measure.p2) < 1e-6)
      throw new Error('The two points of the dimension are the same');
    scriptChanges();
    const id = ui.addDimensions(v, measure);
    if (ui.d.dims.find(one => one.id === id)?.refs?.includes(null))
      toast(
        'A point of the dimension is no corner, middle or centre in the view, so it will not follow the model. (0, 0) is the middle of the view',
        'err',
      );
    return { id };
  },

  async exportTo(format: string, path?: string | null) {
    ready();
    return exportSheet(ui, format, path);
  },
};
