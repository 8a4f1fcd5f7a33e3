// Commands for parts without history: features, faces and whole bodies are replaced by simpler ones.
import { Wanted } from '../../kit/needed';
import type { Vec3 } from '../../../../base/vec';
import { pointsIn } from '../../../../engine/kernel/references';
import { bodiesFor, pickedBody, picksFor, pts, storedBody, storedFace } from '../../kit/picks';
import { bodyField } from '../../kit/shared-fields';
import { addCommands, command, made } from '../../table';
import type { SelectionItem } from '../../../selection/types';
import { info } from '../../kit/rows';

addCommands({
  simp1: command<{ body: SelectionItem[]; maxd: number }, 'defeature'>({
    name: 'Remove Features',
    icon: 'simp1',
    feature: 'defeature',
    presel: bodiesFor('body'),
    defaults: record => ({ body: storedBody(record?.body), maxd: record?.maxd ?? 10 }),
    fields: () => [
      bodyField('Body', 'the body to simplify'),
      { key: 'maxd', type: 'number', label: 'Holes up to Ø', unit: 'mm', step: 1 },
      info(
        'Fills every round hole up to this diameter — makes supplier parts lighter for simulation, rendering and export.',
      ),
    ],
    build: v =>
      made('defeature', {
        name: 'Remove Features',
        body: pickedBody(v, 'Pick a body'),
        maxd: Number(v.maxd),
      }),
  }),

  simp2: command<{ faces: SelectionItem[] }, 'removefaces'>({
    name: 'Remove Faces',
    icon: 'simp2',
    feature: 'removefaces',
    presel: picksFor('faces', 'face'),
    defaults: record => ({ faces: pointsIn(record?.faces, 'p', 'point').map(p => storedFace(p)) }),
    fields: () => [
      { key: 'faces', type: 'sel', filter: 'faces', label: 'Faces', hint: 'fillets, chamfers or hole walls' },
      info(
        'Takes the picked fillets, chamfers and round holes out and heals the body: rounded and chamfered corners go back to sharp corners, holes are filled.',
      ),
    ],
    build(v) {
      if (!v.faces.length) throw new Wanted('Pick the faces to remove');
      return made('removefaces', { name: 'Remove Faces', faces: pts(v.faces).map(p => ({ p })) });
    },
  }),

  simp3: command<{ body: SelectionItem[]; prim: 'box' | 'cylinder'; axis: string }, 'replprim'>({
    name: 'Replace with Primitives',
    icon: 'simp3',
    feature: 'replprim',
    presel: bodiesFor('body'),
    defaults: record => ({
      body: storedBody(record?.body),
      prim: record?.prim ?? 'box',
      axis: record?.axis ?? 'auto',
    }),
    fields: () => [
      bodyField('Body', 'the body to replace'),
      {
        key: 'prim',
        type: 'select',
        label: 'Primitive',
        options: [
          ['box', 'Box', 'box'],
          ['cylinder', 'Cylinder', 'cylinder'],
        ],
      },
      {
        key: 'axis',
        type: 'select',
        label: 'Cylinder Axis',
        when: v => v.prim === 'cylinder',
        options: [
          ['auto', 'Longest side'],
          ['x', 'X'],
          ['y', 'Y'],
          ['z', 'Z'],
        ],
      },
      info(
        'Swaps the body for a simple box or cylinder that encloses it — good for space claims and fast assemblies.',
      ),
    ],
    build: v =>
      made('replprim', {
        name: 'Replace with Primitive',
        body: pickedBody(v, 'Pick a body'),
        prim: v.prim,
        axis: v.axis,
      }),
  }),

  fillhole: command<{ faces: SelectionItem[] }, 'fillhole'>({
    name: 'Fill Hole',
    icon: 'hole',
    feature: 'fillhole',
    presel: picksFor('faces', 'face'),
    defaults: record => ({
      faces: pointsIn(record?.faces, 'o', 'point').map(p => storedFace(p)),
    }),
    fields: () => [
      {
        key: 'faces',
        type: 'sel',
        filter: 'faces',
        label: 'Hole walls',
        hint: 'the round wall of each hole to fill',
      },
      info(
        'Fills holes back to solid — handy for cleaning up supplier parts that have no history. Works on round hole walls.',
      ),
    ],
    build(v) {
      const faces = pts(v.faces).map((o: Vec3) => ({ o }));
      if (!faces.length) throw new Wanted('Pick the wall of a hole');
      return made('fillhole', { name: 'Fill Hole', faces });
    },
  }),
});
