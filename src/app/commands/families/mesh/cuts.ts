// Commands that take a body apart, or draw where a plane goes through it.
import { findBody, planeFromNormal, resolvePlane, sectionCurves } from '../../../../engine/kernel';
import { attempt } from '../../../../engine/kernel/occt';
import { insertFeature } from '../../../document/timeline';
import { snapshot } from '../../../document/undo';
import type { SelectionItem } from '../../../selection/types';
import { A } from '../../../state';
import { setDialogError } from '../../dialog/dialog';
import { needed } from '../../kit/needed';
import { oneBodyCommand } from '../../kit/one-body';
import { bodyOf, planeRefOf } from '../../kit/picks';
import { check, iconRow, info, pickOne } from '../../kit/rows';
import { planePicks } from '../../kit/stored';
import { addCommands, command } from '../../table';
import type { Edited } from '../../types';
import { MESH_BODY } from './texts';

const PLANE = pickOne('plane', 'Plane', 'planes', 'a construction plane or flat face');

interface Section {
  body: SelectionItem[];
  plane: SelectionItem[];
}

/** What is missing, or nothing when the sketch stands in the timeline. */
function insertSection(v: Section): string | undefined {
  const body = v.body.length ? findBody(A.result.bodies, bodyOf(v.body)) : null;
  if (!body || !v.plane.length) return 'Pick the body and the plane';
  const ref = planeRefOf(v.plane[0]);
  const { o, x, n } =
    typeof ref === 'string' ? resolvePlane(ref, A.result.planes) : planeFromNormal(ref.o, ref.n);
  const plane = structuredClone({ o, x, n });
  const curves = attempt(() => sectionCurves(body.shape, plane));
  if (!curves?.length) return 'The plane does not cross the body';
  snapshot();
  const entities = curves.map(curve => ({ id: A.nid('e'), ...curve, proj: true }));
  insertFeature({ id: A.nid('sk'), type: 'sketch', name: 'Mesh Section', plane, entities, constraints: [] });
  return undefined;
}

addCommands({
  planecut: oneBodyCommand(
    'planecut',
    MESH_BODY,
    { name: 'Plane Cut', tip: 'Cuts a mesh by a plane and closes the cut.', icon: 'splitbody' },
    {
      defaults: (record: Edited<'planecut'>) => ({
        plane: planePicks(record && (record.plane ?? 'XY')),
        cutType: record?.cutType ?? 'split',
        flip: !!record?.flip,
      }),
      fields: [
        PLANE,
        iconRow(
          'cutType',
          'Cut Type',
          ['split', 'splitbody', 'Split Body'],
          ['trim', 'trim', 'Trim'],
          ['fill', 'boundary', 'Fill'],
        ),
        { ...check('flip', 'Flip Side'), when: v => v.cutType !== 'split' },
      ],
      record: ({ plane, cutType, flip }) => ({
        plane: planeRefOf(needed(plane, 'Pick the cutting plane')),
        cutType,
        flip,
      }),
    },
  ),

  silhouette: oneBodyCommand(
    'silhouette',
    ['Target Body', 'the solid to split', 'Select the body to split'],
    { name: 'Silhouette Split', tip: 'Splits a solid at its outline, as for a mould in two parts.' },
    {
      defaults: (record: Edited<'silhouette'>) => ({
        dir: planePicks(record?.dir ?? 'XY'),
        flip: !!record?.flip,
      }),
      fields: [
        pickOne('dir', 'View Direction', 'planes', 'a plane or flat face — you look straight at it'),
        check('flip', 'Flip'),
        info(
          'Splits the body where its outline is, seen from the view direction — the parting line for a two-part mould.',
        ),
      ],
      record: ({ dir, flip }) => ({
        dir: planeRefOf(needed(dir, 'Pick the view direction (a plane or flat face)')),
        flip,
      }),
    },
  ),

  separate: oneBodyCommand(
    'separate',
    ['Mesh Body', 'a mesh body made of several pieces', 'Select a mesh body'],
    {
      name: 'Separate',
      tip: 'Makes a body of each piece of a mesh.',
      icon: 'splitbody',
    },
  ),

  meshsection: command<Section>({
    name: 'Create Mesh Section Sketch',
    tip: 'Draws a sketch of where a plane goes through a body.',
    icon: 'section',
    defaults: () => ({ body: [], plane: [] }),
    fields: () => [pickOne('body', 'Mesh Body', 'bodies', 'a mesh body'), PLANE],
    onOk({ values }) {
      const refusal = insertSection(values);
      if (refusal) setDialogError(refusal);
      return !refusal;
    },
  }),
});
