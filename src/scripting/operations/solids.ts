// Solids and surfaces that grow out of sketches.
import { traitsOf } from '../../engine/kernel/features/registry';
import type { Kit } from '../kit';
import { profArg } from '../design-names';
import { type Given, operations } from '../table';

/** The first solid stands alone; a record counts before it has been rebuilt. */
function extrudeOp({ surface, op }: Given, { A }: Kit): string {
  // A surface is recorded as "new" even if the script asks for another op.
  if (surface) return 'new';
  if (op) return op;
  // With no op given, the first solid is "new" and later ones "join". A sketch alone does not
  // count as a solid, so an extrude after nothing but sketches stays "new".
  return A.result.bodies.length || A.features.some(f => traitsOf(f.type).solid) ? 'join' : 'new';
}

/**
 * A target face wins over all, and all wins over the distance. With all=true the given distance is
 * not used: it becomes 1000, or -1000 when flipped. In the other cases flip plays no part here.
 */
function extent({ distance, toFace, all, flip }: Given): Record<string, any> {
  if (toFace) return { distance, toFace: { o: toFace }, extent: 'object' };
  return all ? { distance: flip ? -1000 : 1000, extent: 'all' } : { distance };
}

/**
 * Without a thickness this answers the falsy value itself, and spreading that adds nothing to the
 * record. A thickness of 2 gives t = 2 on "side1", with a null chain unless a curve is named.
 */
const thinWall = ({ thin, wallLocation, curve }: Given) =>
  thin && {
    thin: { t: thin, loc: wallLocation || 'side1', chain: curve ?? null, tangent: true, curved: true },
  };

/** A surface grows from a chain of curves, which may be open. */
const chain = ({ surface, curve }: Given) => surface && { profileChain: curve || true };

// Optional parts of these records are spread in, so a helper that has nothing to say leaves its
// keys out altogether. Arguments that need no reshaping are named in keep, not repeated in record.
operations('Solids and surfaces from sketches', {
  'extrude(sketch, distance=10 / op?, symmetric=false, profiles?, distance2=0, taper=0, start_offset=0, surface=false, thin?, wall_location?, curve?, start_face?, to_face?, to_offset=0, all=false, flip=false, targets?)':
    {
      doc: 'Pushes areas of a sketch out into a solid, the other way for a negative distance. op is "new", "join", "cut" or "intersect"; without one, the solid joins the bodies that it meets.',
      feature: 'extrude',
      hides: ['sketch'],
      // Mirrors the helpers above: targets mean nothing to a solid that is new or joined, and flip
      // is read only for all without a target face. If extent or extrudeOp changes, this has to
      // follow.
      idle: (p, kit) =>
        `${['new', 'join'].includes(extrudeOp(p, kit)) ? 'targets' : ''} ${p.all && !p.toFace ? '' : 'flip'}`,
      keep: 'sketch distance2 taper startOffset toOffset symmetric half flip surface',
      // The op is settled here from the design as it stands at this call, so the record holds a
      // definite op even when the script gave none. One target or a list of them both end up as a
      // list of key strings; without targets the field stays undefined.
      record: (p, kit) => ({
        ...extent(p),
        ...thinWall(p),
        ...chain(p),
        ...(p.startFace && { startFace: { o: p.startFace } }),
        ...profArg(p.profiles),
        op: extrudeOp(p, kit),
        targets: p.targets && [p.targets].flat().map(body => String(kit.bodyKey(body))),
      }),
    },
  'revolve(sketch / axis="y", angle:=360, op="new", profiles?, surface=false)': {
    doc: 'Turns areas of a sketch around an axis; "x" and "y" are the axes of the sketch.',
    feature: 'revolve',
    hides: ['sketch'],
    keep: 'sketch angle surface',
    // As with extrude, a surface is recorded as "new" whatever op says. The axis may come in
    // several forms and is resolved by the kit.
    record: (p, kit) => ({
      ...chain(p),
      ...profArg(p.profiles),
      axis: kit.axisArg(p.axis),
      op: p.surface ? 'new' : p.op,
    }),
  },
  'sweep(profile, path / orientation="perpendicular", surface=false, op="new", profiles?, path_entity=null)':
    {
      doc: 'Moves areas of one sketch along the curve of another.',
      feature: 'sweep',
      hides: ['profile', 'path'],
      keep: 'path pathEntity orientation surface op',
      // The parameter is called profile, but the record holds it as sketch, next to the path that
      // is kept by name.
      record: p => ({ sketch: p.profile, ...profArg(p.profiles) }),
    },
  'loft(sketches / ruled=false, closed=false, surface=false, op="new")': {
    doc: 'Joins the areas of two or more sketches by a skin.',
    feature: 'loft',
    hides: ['sketches'],
    idle: 'closed',
    keep: 'sketches ruled surface op',
    // Both settings are fixed; a script has no parameter for them.
    record: () => ({ byCorners: true, seamless: true }),
  },
  'rib(sketch, thickness=2, depth=10 / symmetric=true, flip=false, entity=null)': {
    doc: 'A wall along an open line, as thick as given in the plane of the sketch and as deep out of it. What lies between the line and the body stays open.',
    feature: 'rib',
    hides: ['sketch'],
    keep: 'sketch entity thickness depth symmetric flip',
    record: p => (p.web ? { type: 'web', name: 'Web' } : {}),
  },
  'web(sketch, thickness=2, depth=10 / symmetric=true, flip=false)': {
    doc: 'Such walls along all open lines of a sketch.',
    feature: 'web',
    hides: ['sketch'],
    keep: 'sketch thickness depth symmetric flip',
    record: p => ({ entity: p.entity ?? null }),
  },
  'emboss(sketch, depth=1 / deboss=false, profiles?)': {
    doc: 'Raises areas of a sketch on a body, or sinks them into it.',
    feature: 'emboss',
    hides: ['sketch'],
    keep: 'sketch deboss',
    // The sign of the depth is dropped, so depth=-2 is recorded as 2. Whether the areas rise or
    // sink depends on deboss, which also renames the feature.
    record: p => ({
      ...(p.deboss && { name: 'Deboss' }),
      ...profArg(p.profiles),
      depth: Math.abs(p.depth),
    }),
  },
  'rest(sketch, depth=10 / flip=false, profiles?)': {
    doc: 'A flat rest for another part, with the room above it cleared.',
    feature: 'rest',
    hides: ['sketch'],
    keep: 'sketch depth flip',
    record: p => profArg(p.profiles),
  },
  'geometric_pattern(sketch / shape="circle", size:=3, spacing:=5, layout="stagger", margin:=1, depth?, flip=false, profiles?)':
    {
      doc: 'Fills areas of a sketch with "circle", "hex" or "square" holes, right through unless a depth is given.',
      feature: 'geopattern',
      name: 'Geometric Pattern',
      hides: ['sketch'],
      keep: 'sketch shape size spacing layout margin flip',
      // Leaving the depth out is what makes the holes go through. The record still gets a number
      // then, 2, so depth is filled in either way; depth=4 gives through = false and depth = 4.
      record: p => ({ ...profArg(p.profiles), through: p.depth === undefined, depth: p.depth ?? 2 }),
    },
  'patch(sketch / profiles?)': {
    doc: 'A surface that fills areas of a sketch.',
    feature: 'patch',
    hides: ['sketch'],
    keep: 'sketch',
    record: p => profArg(p.profiles),
  },
  'pipe(path, diameter=6 / hollow=false, thickness=1, section="circle", op="new", path_entity=null)': {
    doc: 'A round or square bar along the curve of a sketch, or a pipe.',
    feature: 'pipe',
    hides: ['path'],
    keep: 'path pathEntity diameter hollow thickness op',
    // Renamed because the record calls the shape of the section sectionType, as the coil does.
    record: p => ({ sectionType: p.section }),
  },
});
