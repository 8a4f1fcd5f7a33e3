import { needed, neededFace } from '../../kit/needed';
import { bodyOf, picksFor } from '../../kit/picks';
import { angle, check, iconRow, info, length, pickOne } from '../../kit/rows';
import { smThickness } from '../../kit/shared-fields';
import { edgePicks, facePicks } from '../../kit/stored';
import { addCommands, command, made } from '../../table';
import type { Edited } from '../../types';
import type { FeatureRecord } from '../../../../engine/kernel/types';

const RUNS_ALONG = pickOne('edge', 'Runs Along', 'edges', 'a straight edge of that face');
const SLIT = [length('gap', 'Gap', 0.1), length('thickness', 'Sheet Thickness', 0.1)];
const PLACE = [
  check('centered', 'Centre on the Face'),
  { ...length('offset', 'Distance from the Edge', 1), when: (v: { centered: boolean }) => !v.centered },
];

const placeOf = (offset?: number | null) => ({ centered: offset == null, offset: offset ?? 10 });
/** What an older design has centred stays where it is. */
const isOnOutline = (record: FeatureRecord | null) =>
  record ? (record.onOutline as boolean | undefined) : true;
const slitOf = (record: Edited<'rip'>) => ({
  edge: edgePicks(record?.edge),
  gap: record?.gap ?? 0.5,
  thickness: record?.thickness ?? smThickness(),
});

const rip = command({
  name: 'Rip',
  icon: 'splitbody',
  feature: 'rip',
  presel: picksFor('edge', 'edge'),
  defaults: slitOf,
  fields: () => [
    pickOne('edge', 'Edge', 'edges', 'the corner edge where two walls meet'),
    ...SLIT,
    info('Cuts the corner open along that edge so the two walls come apart and the part can unfold.'),
  ],
  build: ({ edge, gap, thickness }) =>
    made('rip', {
      name: 'Rip',
      edge: needed(edge, 'Pick the corner edge to rip', 'edge').mid,
      gap,
      thickness,
    }),
});

const seam = command({
  name: 'Seam',
  icon: 'splitface',
  feature: 'rip',
  edits: record => !!record.face,
  presel: picksFor('face', 'face'),
  defaults: (record: Edited<'rip'>) => ({
    face: facePicks(record?.face?.o),
    ...slitOf(record),
    ...placeOf(record?.offset),
  }),
  fields: () => [
    pickOne('face', 'Face', 'faces', 'the flat wall the seam goes across'),
    RUNS_ALONG,
    ...SLIT,
    ...PLACE,
    info(
      'Cuts a narrow slit through the sheet across a flat wall, so a closed shape (a tube or a box with no open corner) has somewhere to open and unfold.',
    ),
  ],
  build: (v, { record }) =>
    made('rip', {
      name: 'Seam',
      face: neededFace(v.face, 'Pick the flat face'),
      edge: needed(v.edge, 'Pick the straight edge the seam runs along', 'edge').mid,
      gap: v.gap,
      thickness: v.thickness,
      offset: v.centered ? null : v.offset,
      onOutline: isOnOutline(record),
    }),
});

const dovetail = command({
  name: 'Dovetail',
  tip: 'Cuts a dovetail slot into a face, or raises the tail that slides in it.',
  feature: 'dovetail',
  presel: picksFor('face', 'face'),
  defaults: (record: Edited<'dovetail'>) => ({
    face: facePicks(record?.face?.o, record?.body),
    edge: edgePicks(record?.edge),
    kind: record?.kind ?? 'slot',
    width: record?.width ?? 10,
    depth: record?.depth ?? 5,
    angle: record?.angle ?? 60,
    clearance: record?.clearance ?? 0.1,
    ...placeOf(record?.offset),
    through: !!record?.through,
  }),
  fields: () => [
    pickOne('face', 'Face', 'faces', 'the flat face the dovetail goes on'),
    RUNS_ALONG,
    iconRow('kind', 'Type', ['slot', 'shell', 'Slot (cut in)'], ['tail', 'thicken', 'Tail (raised)']),
    length('width', 'Width at the Face', 0.5),
    { ...length('depth', '', 0.5), label: v => (v.kind === 'tail' ? 'Height' : 'Depth') },
    angle('angle', 'Angle', 5),
    { ...length('clearance', 'Clearance', 0.05), when: v => v.kind === 'tail' },
    ...PLACE,
    { ...check('through', 'Through the Whole Part'), when: v => v.kind !== 'tail' },
    info(
      'The width is the narrow part, at the face; the sides spread out below it at the angle (60° is the usual dovetail). Put a Slot on one part and a Tail with the same numbers on the other: the clearance makes the tail that much smaller on every side so they slide together.',
    ),
  ],
  build(v, { record }) {
    const tail = v.kind === 'tail';
    return made('dovetail', {
      name: tail ? 'Dovetail Tail' : 'Dovetail Slot',
      face: neededFace(v.face, 'Pick the flat face'),
      body: bodyOf(v.face) ?? undefined,
      edge: needed(v.edge, 'Pick the straight edge the dovetail runs along', 'edge').mid,
      kind: v.kind,
      width: v.width,
      depth: v.depth,
      angle: v.angle,
      clearance: tail ? v.clearance : 0,
      offset: v.centered ? null : v.offset,
      onOutline: isOnOutline(record),
      through: !tail && v.through,
    });
  },
});

addCommands({ rip, seam, dovetail });
