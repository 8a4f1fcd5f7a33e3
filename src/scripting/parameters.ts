// What the parameters take whose names and defaults do not say it.

const SKETCH = 'a Sketch or its id';
/**
 * Shared by body and target, so that both are explained in the same words.
 */
const BODY = 'name, key or number of a body; none means the newest';
/**
 * Used for every parameter that picks a face by a point; start_face and to_face have their own
 * texts because they also say what the face does.
 */
const FACE = 'a point on the face';
/**
 * Serves entity, path_entity and curve, which name a single curve under different parameter names.
 */
const CURVE = 'id of the one curve of the sketch that is used';
const DIRECTION = '(x, y, z)';

/**
 * Keys are spelt in snake_case, as in the signatures, not in the camelCase that record functions
 * read. There is one text for each name, whatever operation uses it, so a text must fit all of
 * them: path is a file for an export but a sketch for a sweep or a pipe, and its text says both.
 * The entry for sketches leans on the ones before it.
 */
export const PARAMETERS: Record<string, string> = {
  sketch: SKETCH,
  sketch1: SKETCH,
  sketch2: SKETCH,
  profile: SKETCH,
  sketches: 'a list of them',
  path: `a file; where something follows a curve, ${SKETCH}`,
  entity: CURVE,
  path_entity: CURVE,
  curve: CURVE,
  profiles: 'numbers of areas of the sketch, or a point in each; none means all',
  op: '"new", "join", "cut" or "intersect"',
  plane: 'name of a plane, "top", "bottom" or {"origin": point, "normal": direction}',
  axis: '"x", "y", "z", the name of an axis or two points',
  body: BODY,
  target: BODY,
  tool: 'what cuts or is joined',
  targets: 'names or keys of the only bodies that are changed',
  symmetric: 'half to each side',
  flip: 'the other way round',
  distance2: 'how far to the other side',
  taper: 'in degrees',
  start_offset: 'how far from the sketch it begins',
  thin: 'thickness of a wall along the outline, in place of a full solid',
  wall_location: '"side1", "side2" or "center"',
  start_face: 'begins at this face: a point on it',
  to_face: 'ends at this face: a point on it',
  to_offset: 'how far behind that face it ends',
  all: 'through everything',
  through: 'whether a hole goes right through',
  normal: DIRECTION,
  direction: DIRECTION,
  cbore_d: 'diameter of a wider mouth',
  cbore_depth: 'depth of the wider mouth',
  face: FACE,
  face_point: FACE,
  face1: FACE,
  face2: FACE,
  edge: 'a point on the edge',
  component: 'name or id of a component',
  joint: 'name or id of a joint',
};
