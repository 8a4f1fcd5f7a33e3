// Sketches drawn by scripts: `sketch` answers a builder, whose methods draw one curve after the other.
import { toRadians } from '../../base/numbers';
import type { Vec2 } from '../../base/vec';
import { dist, polar } from '../../base/vec2';
import { random36 } from '../../base/ids';
import type { SketchFeature } from '../../engine/kernel/types';
import { arc3 } from '../../engine/sketchcore';
import type { SketchEntity } from '../../engine/sketchcore/types';
import type { Kit } from '../kit';
import { plain } from '../plain';
import { readArguments } from '../arguments/reading';
import { camelCase, readSignature, settleAll } from '../arguments/signature';
import { type Given, operations } from '../table';

/** What a script draws with; usable wherever a sketch is expected. */
export interface SketchBuilder {
  id: string;
  /**
   * The drawing methods are attached at run time from the table below, so the compiler checks
   * neither their names nor their arguments.
   */
  [method: string]: any;
}

/** A curve that has no id yet. */
type Curve = { t: SketchEntity['t'] } & Record<string, any>;
const line = (a: Vec2, b: Vec2): Curve => ({ t: 'line', a, b });

/**
 * One drawing method. Those with draw answer new curves without ids; those with change alter an
 * entity that is already in the sketch. The builder runs draw first, then change.
 */
interface Method {
  doc: string;
  draw?(given: Given): Curve | Curve[];
  /** Changes what was drawn last. */
  change?(last: SketchEntity, given: Given): void;
}

/**
 * Each key is a signature that is parsed once, further down. Its snake_case parameters arrive in
 * camelCase, so start_deg is read as startDeg. The curves answered here get their ids from the
 * builder.
 */
const METHODS: Record<string, Method> = {
  'line(x1, y1, x2, y2)': {
    doc: 'A straight line between two points.',
    draw: p => line([p.x1, p.y1], [p.x2, p.y2]),
  },
  'rect(width, height / x=0, y=0, center=true)': {
    doc: 'A rectangle around (x, y), or with its lower left corner there.',
    draw({ width, height, x, y, center }) {
      // Centred on (0, 0), a width of 40 and a height of 20 give the corners (-20, -10) and (20,
      // 10); uncentred, they are (0, 0) and (40, 20).
      const a = center ? [x - width / 2, y - height / 2] : [x, y];
      return { t: 'rect', a, b: [a[0] + width, a[1] + height] };
    },
  },
  'rect_corners(x1, y1, x2, y2)': {
    doc: 'A rectangle between two opposite corners.',
    draw: p => ({ t: 'rect', a: [p.x1, p.y1], b: [p.x2, p.y2] }),
  },
  'circle(x, y, radius?, diameter?)': {
    doc: 'A circle around (x, y), by radius or by diameter.',
    // A given radius wins over the diameter. With neither, undefined / 2 gives NaN, which the next
    // line catches.
    draw({ x, y, diameter, radius = diameter / 2 }) {
      if (Number.isNaN(radius)) throw new Error('circle needs a radius or a diameter');
      return { t: 'circle', c: [x, y], r: radius };
    },
  },
  'polygon(x, y, radius, sides=6)': {
    doc: 'A regular polygon whose corners lie on a circle around (x, y).',
    draw: p => ({ t: 'polygon', c: [p.x, p.y], r: p.radius, n: p.sides, rot: 0 }),
  },
  'polyline(points, closed=true)': {
    doc: 'Lines from point to point, and back to the first one.',
    draw({ points, closed }) {
      // The remainder matters for the closing line alone, where it leads from the last point back
      // to the first.
      const next = (i: number) => points[(i + 1) % points.length];
      // Three closed points give three lines, three open ones give two. Two points give a single
      // line even when closed, since a way back would lie on top of it. A single point or an empty
      // list draws nothing.
      const count = closed && points.length > 2 ? points.length : points.length - 1;
      return points.slice(0, count).map((p: Vec2, i: number) => line(p, next(i)));
    },
  },
  'slot(x1, y1, x2, y2, width)': {
    doc: 'A slot with round ends; the two points are the centres of the ends.',
    draw: p => slot([p.x1, p.y1], [p.x2, p.y2], p.width),
  },
  'arc(cx, cy, radius, start_deg, end_deg)': {
    doc: 'An arc around (cx, cy), counter-clockwise from one angle to the other.',
    // Scripts give angles in degrees, entities hold them in radians.
    draw: p => ({
      t: 'arc',
      c: [p.cx, p.cy],
      r: p.radius,
      a0: toRadians(p.startDeg),
      a1: toRadians(p.endDeg),
    }),
  },
  'arc3(x1, y1, x2, y2, x3, y3)': {
    doc: 'An arc from the first point to the third, through the second.',
    draw(p) {
      const arc = arc3([p.x1, p.y1], [p.x2, p.y2], [p.x3, p.y3]);
      // Thrown while drawing, before the builder calls begin, so a failed arc leaves the sketch
      // untouched.
      if (!arc) throw new Error('Those three points do not make an arc');
      return arc;
    },
  },
  'ellipse(x, y, rx, ry, rotation=0)': {
    doc: 'An ellipse by its two radii, turned by an angle.',
    draw: p => ({ t: 'ellipse', c: [p.x, p.y], rx: p.rx, ry: p.ry, rot: toRadians(p.rotation) }),
  },
  'spline(points, closed=false)': {
    doc: 'A smooth curve through the points.',
    draw: p => ({ t: 'spline', pts: p.points, closed: p.closed }),
  },
  'control_spline(points, closed=false)': {
    doc: 'A smooth curve that the points pull towards themselves.',
    draw: p => ({ t: 'spline2', pts: p.points, closed: p.closed }),
  },
  'conic(x1, y1, x2, y2, apex_x, apex_y, rho=0.5)': {
    doc: 'A conic between two points; a larger rho bends it closer to the apex.',
    draw: p => ({ t: 'conic', a: [p.x1, p.y1], b: [p.x2, p.y2], apex: [p.apexX, p.apexY], rho: p.rho }),
  },
  'point(x, y)': { doc: 'A point.', draw: p => ({ t: 'point', p: [p.x, p.y] }) },
  'text(x, y, text, height=10 / font?, bold=false, italic=false, angle=0, mirror=false)': {
    doc: 'A line of text that can be extruded or embossed.',
    // The text is turned into a string, so a script may pass a number. The height is stored as
    // size, and an empty font name counts as none.
    draw: ({ x, y, text, height, font, bold, italic, angle, mirror }) => ({
      t: 'text',
      p: [x, y],
      text: String(text),
      size: height,
      font: font || 'DejaVu Sans',
      bold,
      italic,
      mirror,
      angle: toRadians(angle),
    }),
  },
  'construction(on=true)': {
    doc: 'Makes the curve drawn last a construction line, which bounds no area.',
    // Touches one entity only: after a polyline that is its last line, not the whole outline.
    // Passing false turns the entity back into a normal curve.
    change(last, { on }) {
      last.cons = on;
    },
  },
};

/**
 * Parsed once when the module loads and shared by all builders, so these entries must not be
 * changed for a single sketch.
 */
export const SKETCH_METHODS = Object.entries(METHODS).map(([text, method]) => {
  const signature = readSignature(text);
  return { ...method, signature, js: camelCase(signature.name) };
});

/**
 * Makes two lines parallel to the axis from a to b and a half circle around each end. For a = (0,
 * 0), b = (20, 0) and width 10, the lines lie at y = -5 and y = 5, and the arcs have radius 5.
 */
function slot(a: Vec2, b: Vec2, width: number): Curve[] {
  const along = Math.atan2(b[1] - a[1], b[0] - a[0]);
  // Written as a negated comparison so that NaN or a missing width is refused too. Points that
  // coincide give no direction for the slot.
  if (!(width > 0) || dist(b, a) < 1e-9) throw new Error('A slot needs two different points and a width');
  const r = width / 2;
  const quarter = Math.PI / 2;
  const [left, right] = [along + quarter, along - quarter];
  // The second line runs back from b to a, so that lines and arcs follow one another around the
  // outline. The last arc ends at left + π instead of right: it is the same direction, but keeps
  // the end angle above the start for a counter-clockwise arc.
  return [
    line(polar(a, r, right), polar(b, r, right)),
    line(polar(b, r, left), polar(a, r, left)),
    { t: 'arc', c: b, r, a0: right, a1: left },
    { t: 'arc', c: a, r, a0: left, a1: left + Math.PI },
  ];
}

operations('Sketches', {
  'sketch(plane="XY" / offset=0, name?)': {
    doc: 'Starts a sketch; draw in it with its methods.',
    gives: 'sketch',
    run({ plane, offset, name }, kit) {
      // A function, because the frame may have to be worked out twice.
      const place = () => kit.planeArg(plane, offset);
      let frame = place();
      // When begin answers true, the frame found before it is dropped and plane and offset are
      // resolved anew, against the state that begin leaves behind.
      if (kit.begin()) frame = place();
      // The entity list starts empty and is filled later by the builder, which holds on to this
      // same array.
      const record = kit.push({
        type: 'sketch',
        name: name || kit.freeName('Sketch', 'sketch'),
        plane: frame,
        entities: [],
      });
      return builderOf(record as SketchFeature, kit);
    },
  },
});

/** Draws into the very record that the design holds, also after a feature has used it. */
function builderOf(record: SketchFeature, kit: Kit): SketchBuilder {
  const builder: SketchBuilder = { id: record.id };
  // Taken by reference once. Code that replaced record.entities with another array would cut this
  // builder off from its sketch; the array has to be changed in place.
  const { entities } = record;
  // Runs one method call: settle the arguments, draw, begin, store the curves, change the last
  // one, mark. Reading and drawing come before begin, so an error in either adds nothing. The
  // builder is returned so that calls can be chained.
  const work = ({ draw, change, js, signature }: (typeof SKETCH_METHODS)[number], values: any[]) => {
    const given = settleAll(signature, readArguments(`s.${js}`, signature, values.map(plain), kit, 'curve'));
    // Flattening lets draw answer one curve or several; a method that only changes has none.
    const curves = draw ? [draw(given)].flat() : [];
    kit.begin();
    // Each curve gets an id of its own, so the four parts of a slot are four separate entities.
    for (const curve of curves) entities.push({ id: `e${random36(6)}`, ...curve } as SketchEntity);
    // Read after the new curves are in, so it is the newest entity of the whole sketch, whichever
    // call drew it. In an empty sketch a change is a warning, not an error.
    const last = entities.at(-1);
    if (last) change?.(last, given);
    else kit.print(`Warning: ${signature.name}: the sketch has no curve yet`);
    kit.mark();
    return builder;
  };
  // Each builder gets its own closures, bound to its record, under the camelCase names.
  for (const method of SKETCH_METHODS) builder[method.js] = (...values: any[]) => work(method, values);
  return builder;
}
