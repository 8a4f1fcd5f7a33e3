// Dialogs for several bodies at once: laid out in rows, or tied so that they move as one.
import { bodiesFor, storedBody } from '../../../app/commands/kit/picks';
import { addCommands, command, made } from '../../../app/commands/table';
import { bodiesOf } from '../../../app/selection/bodies';
import type { SelectionItem } from '../../../app/selection/types';
import { A } from '../../../app/state';
import { compsOf } from './picks';

const arrange = command<{ bodies: SelectionItem[]; width: number; gap: number; floor: boolean }, 'arrange'>({
  feature: 'arrange',
  presel: bodiesFor('bodies'),
  defaults: f => ({
    bodies: (f?.bodies ?? []).flatMap(storedBody),
    width: f?.width ?? 250,
    gap: f?.gap ?? 5,
    floor: f?.floor !== false,
  }),
  // biome-ignore format: a field a line
  fields: () => [
    { key: 'bodies', type: 'sel', filter: 'bodies', label: 'Bodies', hint: 'bodies (none = all)' },
    { key: 'width', type: 'number', label: 'Envelope Width', unit: 'mm' },
    { key: 'gap', type: 'number', label: 'Spacing', unit: 'mm', step: 1 },
    { key: 'floor', type: 'check', label: 'Drop to Grid' },
    { key: 'info', type: 'info',
      text: 'Lays the bodies out in rows on the grid, biggest first, starting at the origin — handy for a print bed or a laser sheet. It is one Arrange feature in the timeline: double-click it to change the width or spacing and it re-packs.' },
  ],
  build: ({ bodies, width, gap, floor }) =>
    made('arrange', { name: 'Arrange', bodies: bodiesOf(bodies), width: width || 250, gap: gap || 0, floor }),
});

const rigid = command<{ bodies: SelectionItem[] }, 'rigidgroup'>({
  feature: 'rigidgroup',
  presel: bodiesFor('bodies'),
  defaults: f => ({
    bodies: A.result.bodies.flatMap(({ key, comp }) =>
      comp && f?.comps?.includes(comp) ? storedBody(key) : [],
    ),
  }),
  // biome-ignore format: a field a line
  fields: () => [
    { key: 'bodies', type: 'sel', filter: 'bodies', label: 'Components', hint: 'two or more components that should move together' },
    { key: 'info', type: 'info',
      text: 'Components in a rigid group keep their positions to each other: when a joint moves one of them, the others come along.' },
  ],
  build(v, { record }) {
    const comps = compsOf(bodiesOf(v.bodies));
    if (comps.length < 2)
      throw new Error(
        'Pick bodies from at least two components (make components first with Create Components from Bodies)',
      );
    return made('rigidgroup', { name: 'Rigid Group', comps, asPlaced: record ? record.asPlaced : true });
  },
});

addCommands({ arrange, rigid });
