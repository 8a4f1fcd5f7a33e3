// Press Pull and Shell: faces of a body moved, or opened and hollowed out.
import { Wanted } from '../../kit/needed';
import { scale, type Vec3 } from '../../../../base/vec';
import type { FeatureOf, FeatureRecord } from '../../../../engine/kernel/types';
import { bodyOf, pickedNormal, picksFor, pts, storedBody, storedFace } from '../../kit/picks';
import { addCommands, command, made } from '../../table';
import type { Command, ManipHandle } from '../../types';
import type { Picked, SelectionItem } from '../../../selection/types';

const presspull = command<{ face: SelectionItem[]; distance: number }, 'presspull'>({
  name: 'Press Pull',
  tip: 'Moves a flat face out or in.',
  icon: 'presspull',
  feature: 'presspull',
  presel: { key: 'face', accept: item => item.kind === 'face' && !!item.planar },
  defaults: record => ({
    face: record ? [wall(record, record.face.p)] : [],
    distance: record?.distance ?? 5,
  }),
  fields: () => [
    {
      key: 'face',
      type: 'sel',
      filter: 'faces',
      planar: true,
      single: true,
      label: 'Selection',
      hint: 'a flat face',
    },
    { key: 'distance', type: 'number', label: 'Distance', when: v => v.face.length > 0 },
  ],
  build(v) {
    if (!v.face.length) throw new Wanted('Select a flat face');
    return made('presspull', { name: 'Press Pull', face: { p: pts(v.face)[0] }, distance: v.distance });
  },
  manip: ({ values: v }) => arrow(v.face[0], 1, { key: 'distance', tip: 'Specify distance' }),
});

/** A face of a stored record, for an arrow that stands on it. */
const wall = (record: FeatureRecord, point: Vec3) =>
  storedFace(point, { normal: pickedNormal(record, point) });

function arrow(
  item: SelectionItem | undefined,
  way: 1 | -1,
  handle: { key: string; tip: string },
): ManipHandle[] {
  const face = item as Picked<'face'> | undefined;
  return face ? [{ ...handle, o: face.point, n: scale(face.normal ?? [0, 0, 1], way), unit: 'mm' }] : [];
}

// ---------- shell

type Shell = FeatureOf<'shell'>;

interface Values {
  stype: 'faces' | 'body';
  faces: SelectionItem[];
  chain: boolean;
  rule: Shell['faces'] | null;
  body: SelectionItem[];
  thickness: number;
  direction: NonNullable<Shell['direction']>;
}

/** A rule such as "top" comes from scripts; it holds until faces are picked. */
function shellDefaults(record: Shell | null): Values {
  const { faces, body, thickness = 2, direction = 'inside' }: Partial<Shell> = record ?? {};
  const picked = Array.isArray(faces) ? faces : [];
  return {
    stype: Array.isArray(faces) && !faces.length ? 'body' : 'faces',
    faces: picked.map(point => wall(record!, point)),
    chain: true,
    rule: record && !Array.isArray(faces) ? (faces ?? { select: 'top' }) : null,
    body: storedBody(body),
    thickness,
    direction,
  };
}

const hollow = (v: Values) => v.stype === 'body';
const WALL: Record<string, string> = { inside: 'Inside Thickness', outside: 'Outside Thickness' };

function buildShell(v: Values, { record }: Command<Values, 'shell'>) {
  const isQuick = record ? record.isQuick : true;
  const walls = { name: 'Shell', thickness: v.thickness, direction: v.direction, isQuick };
  if (hollow(v)) {
    const body = bodyOf(v.body);
    if (!body) throw new Wanted('Select the body to hollow out');
    return made('shell', { ...walls, faces: [], body });
  }
  if (!v.faces.length && !v.rule) throw new Wanted('Select the face(s) to open up');
  return made('shell', { ...walls, faces: v.faces.length ? pts(v.faces) : v.rule! });
}

const shell = command<Values, 'shell'>({
  name: 'Shell',
  tip: 'Hollows a body out and leaves a wall.',
  icon: 'shell',
  feature: 'shell',
  presel: picksFor('faces', 'face'),
  defaults: shellDefaults,
  fields: () => [
    {
      key: 'stype',
      type: 'icons',
      label: 'Shell Type',
      options: [
        ['faces', 'shell', 'Remove faces'],
        ['body', 'box', 'Hollow body'],
      ],
    },
    {
      key: 'faces',
      type: 'sel',
      filter: 'faces',
      label: 'Faces/Body',
      hint: 'face(s) to open',
      when: v => !hollow(v),
    },
    { key: 'chain', type: 'check', label: 'Tangent Chain', idle: true },
    {
      key: 'body',
      type: 'sel',
      filter: 'bodies',
      single: true,
      label: 'Body',
      hint: 'the body to hollow',
      when: hollow,
    },
    {
      key: 'direction',
      type: 'select',
      label: 'Direction',
      options: [
        ['inside', 'Inside', 'shell'],
        ['outside', 'Outside', 'thicken'],
        ['center', 'Center', 'mirror'],
      ],
    },
    {
      key: 'thickness',
      type: 'number',
      label: v => WALL[v.direction] ?? 'Thickness',
      when: v => (hollow(v) ? v.body.length > 0 : v.faces.length > 0 || !!v.rule),
    },
  ],
  build: buildShell,
  manip: ({ values: v }) =>
    hollow(v)
      ? []
      : arrow(v.faces[0], v.direction === 'outside' ? 1 : -1, { key: 'thickness', tip: 'Specify thickness' }),
});

addCommands({ presspull, shell });
