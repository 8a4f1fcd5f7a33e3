// Faces on rings in a STEP file, such as rounded rims. The kernel writes the outline of each second one the wrong way
// round: read by the rules, the face is then the rest of its ring. Two faces run along their common edge in opposite
// directions, so the neighbours tell which way is right.
import { addTo } from '../../base/maps';
import { kind, type Look, lastOf, recordsOf, refs } from './step-records';

interface Run {
  face: string;
  edge: string;
  forward: boolean;
}

/** The same file with every outline the right way round. A file without rings comes back at once. */
export function withTurnedRings(text: string): string {
  if (!text.includes('TOROIDAL_SURFACE')) return text;
  const records = recordsOf(text);
  const of: Look = ref => records.get(ref) ?? '';
  const faces = [...records.keys()].filter(id => kind(of(id)) === 'ADVANCED_FACE');
  const isRing = (face: string) => kind(of(refs(of(face)).at(-1)!)) === 'TOROIDAL_SURFACE';
  const alongOf = new Map(faces.map(face => [face, runsOf(of, face)]));
  const byEdge = new Map<string, Run[]>();
  for (const run of [...alongOf.values()].flat()) addTo(byEdge, run.edge, run);

  const isWrong = new Map(faces.filter(face => !isRing(face)).map(face => [face, false]));
  const judged = (face: string): boolean | undefined => {
    for (const { edge, forward } of alongOf.get(face)!) {
      const beside = byEdge.get(edge)!.filter(run => run.face !== face);
      const known = beside.length === 1 ? isWrong.get(beside[0].face) : undefined;
      if (known !== undefined) return (beside[0].forward === forward) !== known;
    }
  };
  // A ring may touch only others, of which the first is judged by its own neighbours.
  let open = faces.filter(isRing);
  for (let before = Number.POSITIVE_INFINITY; open.length < before; ) {
    before = open.length;
    open = open.filter(face => {
      const found = judged(face);
      if (found !== undefined) isWrong.set(face, found);
      return found === undefined;
    });
  }

  const bounds = new Set(faces.filter(face => isWrong.get(face)).flatMap(face => boundsOf(of, face)));
  if (!bounds.size) return text;
  const turned = { '.T.': '.F.', '.F.': '.T.' };
  return text.replace(/(#\d+)\s*=\s*FACE_(?:OUTER_)?BOUND\s*\([^;]*;/g, (whole, id) =>
    bounds.has(id)
      ? whole.replace(/\.[TF]\.(?=\s*\)\s*;$)/, way => turned[way as keyof typeof turned])
      : whole,
  );
}

const boundsOf = (of: Look, face: string): string[] => refs(of(face)).slice(0, -1);

const runsOf = (of: Look, face: string): Run[] =>
  boundsOf(of, face).flatMap(bound =>
    refs(of(refs(of(bound))[0])).map(run => ({
      face,
      edge: refs(of(run)).at(-1)!,
      forward: lastOf(of(run)) === lastOf(of(bound)),
    })),
  );
