// Lip, Snap Fit and Full Round Fillet: what the halves of a housing close with, and rounded wall ends.
import { needed, neededFace } from '../../kit/needed';
import { bodyOf, facePointsFor, picksFor } from '../../kit/picks';
import { angle, choice, iconRow, info, length, pickOne } from '../../kit/rows';
import { facePicks, pointPicks } from '../../kit/stored';
import { addCommands, command, made } from '../../table';
import type { Edited } from '../../types';

const lip = command({
  name: 'Lip',
  icon: 'thicken',
  tip: 'Adds a lip or cuts a groove along the rim of a shelled part.',
  feature: 'lip',
  presel: picksFor('face', 'face'),
  defaults: (record: Edited<'lip'>) => ({
    face: facePicks(record?.face?.o, record?.body),
    kind: record?.kind ?? 'lip',
    side: record?.side ?? 'inner',
    width: record?.width ?? 1,
    height: record?.height ?? 2,
    clearance: record?.clearance ?? 0.2,
  }),
  fields: () => [
    pickOne('face', 'Rim Face', 'faces', 'the flat rim of a shelled part'),
    iconRow('kind', 'Type', ['lip', 'thicken', 'Lip (raised)'], ['groove', 'shell', 'Groove (cut)']),
    choice(
      'side',
      'Position',
      ['inner', 'Along the inside edge', 'shell'],
      ['outer', 'Along the outside edge', 'thicken'],
    ),
    length('width', 'Width', 0.1),
    { ...length('height', '', 0.1), label: v => (v.kind === 'groove' ? 'Depth' : 'Height') },
    { ...length('clearance', 'Clearance', 0.05), when: v => v.kind === 'groove' },
    info(
      'Put a Lip on one half and a Groove with the same width and position on the other; the clearance makes the groove a little bigger so they slide together.',
    ),
  ],
  build: ({ face, ...band }) =>
    made('lip', {
      name: band.kind === 'groove' ? 'Groove' : 'Lip',
      face: neededFace(face, 'Pick the flat rim face'),
      body: bodyOf(face) ?? undefined,
      ...band,
    }),
});

const snapfit = command({
  name: 'Snap Fit',
  icon: 'rib',
  tip: 'Stands a springy hook on a face.',
  feature: 'snapfit',
  presel: facePointsFor('pick'),
  defaults: (record: Edited<'snapfit'>) => ({
    pick: pointPicks(record?.p, record?.n, record?.body),
    angle: record?.angle ?? 0,
    length: record?.length ?? 10,
    thick: record?.thick ?? 1.5,
    width: record?.width ?? 6,
    hookDepth: record?.hookDepth ?? 1,
    hookLength: record?.hookLength ?? 2.5,
  }),
  fields: () => [
    pickOne('pick', 'Position', 'points', 'Click the face where the hook stands'),
    angle('angle', 'Hook Direction'),
    { key: 'gS', type: 'group', label: 'Size' },
    length('length', 'Beam Length'),
    length('thick', 'Beam Thickness', 0.1),
    length('width', 'Beam Width'),
    length('hookDepth', 'Catch Depth', 0.1),
    length('hookLength', 'Ramp Height', 0.1),
    info(
      'A longer, thinner beam bends more easily; a deeper catch holds tighter. For 3D prints, print the hook lying on its side so the beam is not split along its layers.',
    ),
  ],
  build({ pick, ...hook }) {
    const { point, normal = [0, 0, 1] } = needed(pick, 'Click the face where the hook stands', 'point');
    const body = bodyOf(pick) ?? undefined;
    return made('snapfit', { name: 'Snap Fit', p: point, n: normal, body, ...hook, op: 'join' });
  },
  manip({ values }) {
    const [at] = values.pick;
    if (at?.kind !== 'point') return [];
    return [{ o: at.point, n: at.normal ?? [0, 0, 1], key: 'length', tip: 'Beam Length', unit: 'mm' }];
  },
});

const fullround = command({
  name: 'Full Round Fillet',
  icon: 'fillet',
  tip: 'Rounds a narrow face over its whole width.',
  feature: 'fullround',
  presel: picksFor('face', 'face'),
  defaults: (record: Edited<'fullround'>) => ({ face: facePicks(record?.face?.o) }),
  fields: () => [
    pickOne(
      'face',
      'Narrow Face',
      'faces',
      'the thin face between two sides (the end of a wall, rib or tab)',
    ),
    info(
      'Replaces the narrow face with one round that runs from the face on one side of it to the face on the other. There is no radius to type: it is always half the width.',
    ),
  ],
  build: v =>
    made('fullround', {
      name: 'Full Round Fillet',
      face: neededFace(v.face, 'Pick the narrow face to round over'),
    }),
});

addCommands({ lip, fullround, snapfit });
