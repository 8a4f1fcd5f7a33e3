// Create Base Feature: bodies frozen as they are at this point of the timeline.
import { bodyName } from '../../../document/names';
import type { FrozenBody } from '../../../../engine/kernel/features/meshes/base';
import { serialize } from '../../../../engine/kernel/occt';
import type { SelectionItem } from '../../../selection/types';
import { modelBefore } from '../../kit/before';
import { neededBodies } from '../../kit/needed';
import { bodiesFor, storedBody } from '../../kit/picks';
import { info, pickMany } from '../../kit/rows';
import { addCommands, command, made } from '../../table';

interface Freezing {
  bodies: SelectionItem[];
  /** What the edited record holds, and what this dialog has written out since: that is the slow part. */
  frozen: FrozenBody[];
}

// The model on the screen holds the later features too; frozen with them, they would apply twice.
function freeze(key: string, { frozen }: Freezing, editId: string | null): FrozenBody {
  const known = frozen.find(item => item.key === key);
  if (known) return known;
  const body = modelBefore({ editId }).bodies.find(one => one.key === key);
  if (!body) throw new Error('Body not found');
  const item = { key, name: bodyName(body), brep: serialize(body.shape) };
  frozen.push(item);
  return item;
}

addCommands({
  basefeat: command<Freezing, 'basefeat'>({
    name: 'Create Base Feature',
    tip: 'Keeps bodies as they are, whatever becomes of the features before.',
    feature: 'basefeat',
    presel: bodiesFor('bodies'),
    defaults: record => ({
      bodies: (record?.items ?? []).flatMap(item => storedBody(item.key)),
      frozen: [...(record?.items ?? [])],
    }),
    fields: () => [
      pickMany('bodies', 'Bodies', 'bodies', 'bodies to freeze'),
      info(
        'Freezes the bodies as plain solids at this point in the timeline. Earlier features stop changing them, so you can keep shaping them directly (Press Pull, Move Face, Fillet…).',
      ),
    ],
    build: (v, { editId }) =>
      made('basefeat', {
        name: 'Base Feature',
        items: neededBodies(v.bodies, 'Pick the bodies to freeze').map(key => freeze(key, v, editId)),
      }),
  }),
});
