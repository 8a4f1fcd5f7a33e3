// Sheet metal: flanges, bends and the flat pattern.
import { DEFAULT_RULE, ruleTable } from '../../engine/sheetmetal/rules';
import type { Kit } from '../kit';
import { pointList, profArg } from '../design-names';
import { type Given, operations, type Row } from '../table';
import { insteadOf } from '../wording';

/** Edges as records store them: any point on each. */
const edgesAt = (points: any) => pointList(points).map(mid => ({ mid }));

/**
 * Anything that is not the id of a sketch in the design, an unknown id included, counts as points
 * on edges.
 */
const fromSketch = ({ edgeOrSketch: from }: Given, { A }: Kit): boolean =>
  A.features.some(f => f.type === 'sketch' && f.id === from);

/**
 * Builds one of two record shapes. Idle in the flange row makes the same test, so a parameter
 * added to one shape has to be reflected there too.
 */
function flange(p: Given, kit: Kit): Record<string, any> {
  const { edgeOrSketch: from, height, angle, position, datum, width, w1, w2, radius } = p;
  // The sheet form has no use for height, angle or the width settings, so they stay out of the
  // record.
  if (fromSketch(p, kit)) return { sketch: from, ...profArg(p.profiles), thickness: p.thickness };
  return { edges: edgesAt(from), height, angle, position, datum, width, w1, w2, radius };
}

/**
 * Kept apart from the operations call below because the loop after it changes each of these rows
 * first. An operation that should record the active rule belongs in here; rip and seam stay
 * outside.
 */
const rows: Record<string, Row> = {
  'flange(edge_or_sketch, height=10 / angle:=90, position="inside", datum="outer", flip=false, width="edge", w1=0, w2=0, radius?, thickness?, profiles?)':
    {
      doc: 'A sheet from the areas of a sketch, or a flange along the sheet edges at some points.',
      feature: 'flange',
      hides: ['edgeOrSketch'],
      keep: 'flip',
      // Lists the parameters that the chosen form leaves out of its record: the edge settings for
      // a sketch, thickness and profiles for edges.
      idle: (p, kit) =>
        fromSketch(p, kit) ? 'height angle position datum width w1 w2 radius' : 'thickness profiles',
      record: flange,
    },
  'contour_flange(sketch, distance=50 / direction="one", thickness?, radius?, flip=false, entity=null)': {
    doc: 'A folded sheet whose side view is the line of a sketch; direction is "one", "reverse" or "sym".',
    feature: 'contourflange',
    name: 'Contour Flange',
    hides: ['sketch'],
    keep: 'sketch entity distance direction thickness radius flip',
  },
  'lofted_flange(sketch1, sketch2 / thickness?, flip=false)': {
    doc: 'A bent sheet between the lines of two sketches.',
    feature: 'loftedflange',
    name: 'Lofted Flange',
    hides: ['sketch1', 'sketch2'],
    keep: 'sketch2 thickness flip',
    record: p => ({ sketch: p.sketch1, entity: p.entity ?? null, entity2: p.entity2 ?? null }),
  },
  'hem(edge, length=5 / type="closed", gap?, flip=false, width="edge", w1=0, w2=0)': {
    doc: 'Folds a sheet edge back on itself, "closed" or "open".',
    feature: 'hem',
    keep: 'length gap flip width w1 w2',
    // The kind of hem goes under htype, apart from the type that a feature record uses for its own
    // kind.
    record: p => ({ edges: edgesAt(p.edge), htype: p.type }),
  },
  'bend(sketch, stationary_point / angle:=90, position="outside", radius?, flip=false, flip_side=false, entity=null)':
    {
      doc: 'Bends a sheet along the line of a sketch; the side with the point stays.',
      feature: 'bend',
      hides: ['sketch'],
      keep: 'angle position radius flip flipSide',
      record: p => ({
        curve: { sketch: p.sketch, entity: p.entity },
        stationary: { p: p.stationaryPoint },
      }),
    },
  'unfold(bends="all")': {
    doc: 'Flattens a folded sheet at all bends or at those listed.',
    feature: 'unfold',
    // The word "all" becomes a flag with an empty list; a list of bends is passed on as it is,
    // with the flag off.
    record: ({ bends }) => (bends === 'all' ? { all: true, bends: [] } : { all: false, bends }),
  },
  'refold()': { doc: 'Folds again what was unfolded.', feature: 'refold' },
  'convert_to_sheet_metal(body?, face_point=null / rule?)': {
    doc: 'Treats a body of even thickness as sheet metal.',
    feature: 'converttosm',
    name: 'Convert to Sheet Metal',
    // Without a face point, its null goes into the record unchanged. A missing or empty rule falls
    // back to the active one.
    record: (p, kit) => ({
      body: kit.bodyKey(p.body),
      face: p.facePoint && { p: p.facePoint },
      rule: p.rule || kit.A.smActive,
    }),
  },
};
for (const row of Object.values(rows)) {
  // The old function is taken out before row.record is replaced; looked up later through the row,
  // the new one would call itself without end.
  const { record } = row;
  row.fresh = true;
  // The active rule is read when a record is made, not when this module loads. It comes first so
  // that a row's own rule, as in convert_to_sheet_metal, overrides it. Rows without a record
  // function get the rule alone, since spreading undefined adds nothing.
  row.record = (p, kit) => ({ rule: kit.A.smActive, ...record?.(p, kit) });
}

operations('Sheet metal', {
  'sheet_metal_rule(name="Aluminum (mm)" / **)': {
    doc: 'Chooses the rule for the sheets that follow, and changes it by entries such as thickness=1 or radius=2.',
    gives: 'nothing',
    // With entries, the named rule is changed or created; without them, it must already exist.
    // Either way it then becomes the active rule.
    run({ name, ...changes }, { A, begin, mark }) {
      const table = ruleTable(A.smRules);
      if (Object.keys(changes).length) {
        // A new name starts as a copy of the default rule, so name="Thin" with thickness=1 differs
        // from it in the thickness only. Testing own keys stops a name such as "toString" from
        // being found on the prototype.
        const old = Object.hasOwn(table, name) ? table[name] : table[DEFAULT_RULE];
        begin();
        // Builds new objects instead of writing into the old ones, so whoever still holds the
        // earlier rules sees no change.
        A.smRules = { ...A.smRules, [name]: { ...old, ...changes } };
      } else if (!Object.hasOwn(table, name)) {
        // An unknown name fails before begin is called, so the design and its active rule stay as
        // they were.
        const instead = insteadOf(name, Object.keys(table), 'rules');
        throw new Error(`There is no sheet metal rule ${name} — ${instead}`);
      }
      // Needed here as well, because choosing an existing rule does not pass through the begin
      // above.
      begin();
      A.smActive = name;
      mark();
    },
  },
  ...rows,
  'rip(edge / gap:=0.5, thickness:=2)': {
    doc: 'Opens a corner of a thin-walled body; give a point on its edge.',
    feature: 'rip',
    keep: 'edge gap thickness',
  },
  'seam(face, edge / gap:=0.5, thickness:=2, offset:=null)': {
    doc: 'A slit across a flat wall, parallel to an edge.',
    feature: 'rip',
    name: 'Seam',
    keep: 'edge gap thickness offset',
    // Seam shares its feature type with rip; the face and the offset are what its record has in
    // addition.
    record: p => ({ face: { o: p.face } }),
  },
});
