// Every sketch tool by class, in the order of the menus: its name, and what the palette says while it is active.

export type ToolClass = 'select' | 'create' | 'pick' | 'constraint';
/**
 * What is known of a tool apart from its behaviour. The kind sorts tools into classes and is what
 * isKind compares, while name and hint are plain text for display, so rewording them changes
 * nothing in how clicks are handled.
 */
export interface ToolText {
  kind: ToolClass;
  name: string;
  hint: string;
}

/**
 * Turns rows into id and text pairs, stamping one kind on the whole group: the row line in the
 * create group becomes the pair of 'line' and an object with kind 'create', name 'Line' and its
 * hint. Rows keep the order they are written in, as long as no id looks like a whole number, since
 * JavaScript lists such keys first.
 */
const list = (kind: ToolClass, rows: Record<string, [name: string, hint: string]>) =>
  Object.entries(rows).map(([id, [name, hint]]): [string, ToolText] => [id, { kind, name, hint }]);

/**
 * The ids are the ones the tools are registered under, such as arc, circle or conic, so renaming
 * one here means renaming it there too. A hint has to name the clicks in the order the tool reads
 * them: arc takes start, end, then a point between, and arcc takes centre, start, then end.
 * Changing the order in a tool without its hint would mislead whoever follows it.
 */
const CREATE = list('create', {
  line: ['Line', 'Click to place points. Type a length. Double-click or Esc to end the chain.'],
  midline: ['Midpoint Line', 'Click the midpoint of the line, then one end. Type a length.'],
  rect: ['2-Point Rectangle', 'Click two opposite corners. Type width, Tab, height.'],
  rect3: ['3-Point Rectangle', 'Click two points for one edge, then the height.'],
  rectc: ['Center Rectangle', 'Click the center, then a corner.'],
  circle: ['Center Diameter Circle', 'Click the center, then the size. Type a diameter.'],
  circle2: ['2-Point Circle', 'Click two points across the diameter.'],
  circle3: ['3-Point Circle', 'Click three points on the circle.'],
  circlet: ['2-Tangent Circle', 'Click two lines, then set the diameter.'],
  circle3t: ['3-Tangent Circle', 'Click three lines.'],
  arc: ['3-Point Arc', 'Click start, end, then a point on the arc.'],
  arcc: ['Center Point Arc', 'Click the center, the start, then the end.'],
  arct: ['Tangent Arc', 'Click the end of a line or arc, then the arc end.'],
  polygon: ['Circumscribed Polygon', 'Click the center, then a corner (circumscribed).'],
  polyin: ['Inscribed Polygon', 'Click the center, then a corner (inscribed).'],
  polyedge: ['Edge Polygon', 'Click two points for one edge.'],
  ellipse: ['Ellipse', 'Click the center, the end of the long axis, then the width.'],
  slot: ['Center to Center Slot', 'Click the two arc centers, then the width.'],
  slot2: ['Overall Slot', 'Click the two ends, then the width.'],
  slotc: ['Center Point Slot', 'Click the center, then one end, then the width.'],
  slot3a: [
    'Three Point Arc Slot',
    'Click the arc start, the arc end, then a point on the arc, then the width.',
  ],
  slotca: ['Center Point Arc Slot', 'Click the arc center, the start, the end, then the width.'],
  spline: [
    'Fit Point Spline',
    'Click fit points. Click the first point to close. Double-click or Enter to finish.',
  ],
  spline2: [
    'Control Point Spline',
    'Click control points. Click the first point to close. Double-click or Enter to finish.',
  ],
  conic: ['Conic Curve', 'Click the start, the end, then the apex. Type the rho value (0.5 = parabola).'],
  skpoint: ['Point', 'Click to place a point.'],
  sktext: ['Text', 'Click where the text goes, then type it in the dialog.'],
});

/**
 * These hints start from something that exists already, such as a curve, a corner, a face or a
 * selection, where the create tools start from free clicks. Some want the selection made before
 * the tool is used, as the mirror and the patterns do, and the hint is where that order is told.
 */
const PICK = list('pick', {
  projsurf: [
    'Project To Surface',
    'Click the face to project onto, then click sketch curves (from this or another sketch). Esc when done.',
  ],
  isocurve: [
    'Isoparametric Curve',
    'Click a curved face: the U and V lines of the surface through that point are added as 3D curves. Esc when done.',
  ],
  intcurve: [
    'Intersection Curve',
    'Click a curve from another sketch, then click the face it should land on.',
  ],
  blendcurve: [
    'Blend Curve',
    'Click near the end of one curve, then near the end of another: a smooth curve joins them.',
  ],
  spunprofile: ['Spun Profile', 'Click a body, then click a line in this sketch to spin it around.'],
  dimension: [
    'Sketch Dimension',
    'Click a line, circle, arc, two points, or two lines. Then click where the dimension goes and type a value.',
  ],
  trim: ['Trim', 'Click the part of a curve to remove.'],
  extend: ['Extend', 'Click near the end of a line to extend it.'],
  brk: ['Break', 'Click a curve to break it at the nearest crossing.'],
  offset: ['Offset', 'Click a curve or loop, then type the distance (negative goes the other way).'],
  skfillet: ['Fillet', 'Click near a corner where two lines meet, then type the radius.'],
  skchamfer: ['Equal Distance', 'Click near a corner where two lines meet, then type the distance.'],
  skchamfer2: ['Distance and Angle', 'Click near a corner, then type the distance and the angle.'],
  skchamfer3: ['Two Distance', 'Click near a corner, then type the two distances.'],
  project: ['Project', 'Click edges or faces of a body to bring them into the sketch.'],
  intersect: ['Intersect', 'Click a face or body: where it crosses the sketch plane becomes sketch curves.'],
  include: ['Include 3D Geometry', 'Click an edge of a body to include it in the sketch as 3D geometry.'],
  skmirror: ['Mirror', 'Select the curves to mirror, then click the mirror line.'],
  skcpat: ['Circular Pattern', 'Select curves, then click the pattern center.'],
  skrpat: ['Rectangular Pattern', 'Select curves, then type the counts and spacing.'],
  skscale: ['Sketch Scale', 'Select curves, then type the scale factor.'],
  skmove: ['Move/Copy', 'Select the curves, then type the move values.'],
});

/**
 * Every id here begins with c_, which keeps the group apart from the others once all of them share
 * one table. A new constraint should follow suit, because a bare word could collide with a drawing
 * tool.
 */
const CONSTRAINT = list('constraint', {
  c_coin: ['Coincident', 'Pick two points, or a point and a curve.'],
  c_col: ['Collinear', 'Pick two lines.'],
  c_conc: ['Concentric', 'Pick two circles or arcs.'],
  c_mid: ['MidPoint', 'Pick a point, then a line.'],
  c_fix: ['Fix/UnFix', 'Pick a point or curve to fix or unfix.'],
  c_par: ['Parallel', 'Pick two lines.'],
  c_perp: ['Perpendicular', 'Pick two lines.'],
  c_hv: ['Horizontal/Vertical', 'Pick a line (or two points).'],
  c_tan: ['Tangent', 'Pick a line and a circle/arc, or two circles.'],
  c_eq: ['Equal', 'Pick two lines or two circles.'],
  c_sym: ['Symmetry', 'Pick two points or curves, then the symmetry line.'],
  c_curv: [
    'Curvature',
    'Pick a spline and the line or arc it should flow into smoothly (curvature-continuous).',
  ],
  c_poly: ['Polygon', 'Pick one side of a closed shape made of lines — it becomes a regular polygon.'],
});

/**
 * A group of one, still built through the same helper so that its entry has the same shape as the
 * rest.
 */
const SELECT = list('select', {
  select: [
    'Select',
    'Click to select, drag points or curves to move them, drag on empty space to box-select.',
  ],
});

/**
 * One flat table for lookup by id, with the groups one after another in the order given here. Ids
 * must be unique across all groups: if two rows shared one, the later text would silently replace
 * the earlier, though at the earlier one's position. The type promises a text for any string, but
 * an unknown id gives undefined.
 */
export const TOOL_TEXTS: Record<string, ToolText> = Object.fromEntries([
  ...CREATE,
  ...PICK,
  ...CONSTRAINT,
  ...SELECT,
]);

/**
 * An id without a row belongs to no class, so the answer is false rather than an error. For
 * example, 'arc' is of kind 'create' and not of kind 'pick'.
 */
export const isKind = (tool: string, kind: ToolClass): boolean => TOOL_TEXTS[tool]?.kind === kind;
