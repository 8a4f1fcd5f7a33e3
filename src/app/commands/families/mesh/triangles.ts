// Commands that make and change the triangles of a mesh body.
import { findBody } from '../../../../engine/kernel';
import { triCount } from '../../../../engine/kernel/occt';
import { toast } from '../../../../ui/messages';
import { displayFaceGroups } from '../../../document/hooks';
import { A } from '../../../state';
import { modelBefore } from '../../kit/before';
import { needed } from '../../kit/needed';
import { oneBodyCommand } from '../../kit/one-body';
import { bodyOf, pts } from '../../kit/picks';
import { angle, check, choice, iconRow, idle, length, pickMany, plain } from '../../kit/rows';
import { pointPicks } from '../../kit/stored';
import { addCommands } from '../../table';
import type { Edited } from '../../types';
import { MESH_BODY } from './texts';

const DEVIATIONS: Record<string, number> = { low: 0.2, medium: 0.05, high: 0.01 };
const KEEP_BORDER = check('preserveBoundary', 'Preserve Boundaries');

function trianglesNow(key: string | null, editId: string | null): string {
  const body = key && findBody(modelBefore({ editId }, true).bodies, key);
  return body ? `${triCount(body.shape)} triangles now` : '';
}

addCommands({
  tessellate: oneBodyCommand(
    'tessellate',
    ['Bodies', 'a solid or surface body', 'Select a body'],
    { name: 'Tessellate', tip: 'Turns a body into a mesh of triangles.', icon: 'meshgroups' },
    {
      defaults(record: Edited<'tessellate'>) {
        const tol = record?.tol || 0.05;
        // A script gives the deviation alone.
        const level = Object.keys(DEVIATIONS).find(name => DEVIATIONS[name] === tol) ?? 'custom';
        return { refine: record?.refine ?? level, tol };
      },
      fields: [
        {
          ...choice(
            'refine',
            'Refinement',
            ['low', 'Low'],
            ['medium', 'Medium'],
            ['high', 'High'],
            ['custom', 'Custom'],
          ),
          onChange(level, { values }) {
            values.tol = DEVIATIONS[level] ?? values.tol;
          },
        },
        { ...length('tol', 'Surface Deviation', 0.01), when: v => v.refine === 'custom' },
      ],
      record: ({ refine, tol }) => ({ refine, tol }),
    },
  ),

  reduce: oneBodyCommand(
    'meshreduce',
    MESH_BODY,
    { name: 'Reduce', tip: 'Keeps the shape of a mesh with fewer triangles.', icon: 'simp2' },
    {
      defaults: (record: Edited<'meshreduce'>) => ({
        rtype: record?.rtype ?? 'adaptive',
        mode: record?.mode ?? 'proportion',
        proportion: record?.proportion ?? 50,
        count: record?.count || 1000,
        tol: record?.tol || 0.1,
        preserveBoundary: record?.preserveBoundary !== false,
      }),
      fields: [
        idle(
          iconRow('rtype', 'Reduce Type', ['adaptive', 'simp2', 'Adaptive'], ['uniform', 'simp3', 'Uniform']),
        ),
        choice(
          'mode',
          'Reduce Target',
          ['proportion', 'Proportion'],
          ['count', 'Face Count'],
          ['tolerance', 'Tolerance'],
        ),
        { ...plain('proportion', 'Proportion', 5), unit: '%', when: v => v.mode === 'proportion' },
        { ...plain('count', 'Face Count', 100), when: v => v.mode === 'count' },
        { ...length('tol', 'Tolerance', 0.05), when: v => v.mode === 'tolerance' },
        KEEP_BORDER,
        {
          key: 'info',
          type: 'info',
          label: 'Faces',
          when: v => v.body.length > 0,
          text: ({ values, editId }) => trianglesNow(bodyOf(values.body), editId),
        },
      ],
      record: ({ rtype, mode, proportion, count, tol, preserveBoundary }) => ({
        rtype,
        mode,
        proportion,
        count,
        tol,
        preserveBoundary,
      }),
    },
  ),

  smooth: oneBodyCommand(
    'meshsmooth',
    MESH_BODY,
    { name: 'Smooth', tip: 'Evens out the roughness of a mesh.', icon: 'fillet' },
    {
      defaults: (record: Edited<'meshsmooth'>) => ({
        smoothness: record?.smoothness ?? 50,
        preserveBoundary: record?.preserveBoundary !== false,
      }),
      fields: [{ ...plain('smoothness', 'Smoothness', 10), unit: '%' }, KEEP_BORDER],
      record: ({ smoothness, preserveBoundary }) => ({ smoothness, preserveBoundary }),
    },
  ),

  remesh: oneBodyCommand(
    'remesh',
    MESH_BODY,
    {
      name: 'Remesh',
      tip: 'Divides long triangles, so that all are more alike in size.',
      icon: 'meshgroups',
    },
    {
      defaults: (record: Edited<'remesh'>) => ({
        rtype: record?.rtype || 'uniform',
        size: record?.size || 2,
        iterations: record?.iterations || 2,
      }),
      fields: [
        idle(
          iconRow(
            'rtype',
            'Remesh Type',
            ['uniform', 'meshgroups', 'Uniform'],
            ['adaptive', 'simp2', 'Adaptive'],
          ),
        ),
        length('size', 'Target Edge Length', 0.5),
        plain('iterations', 'Iterations', 1),
      ],
      record: ({ rtype, size, iterations }) => ({ rtype, size, iterations }),
    },
  ),

  meshrepair: oneBodyCommand(
    'meshrepair',
    MESH_BODY,
    { name: 'Repair', tip: 'Closes the holes and gaps of a mesh.', icon: 'simp1' },
    {
      defaults: (record: Edited<'meshrepair'>) => ({ rtype: record?.rtype || 'close' }),
      fields: [
        choice(
          'rtype',
          'Repair Type',
          ['close', 'Close Holes'],
          ['stitch', 'Stitch and Remove'],
          ['rebuild', 'Rebuild'],
        ),
      ],
      record: ({ rtype }) => ({ rtype }),
    },
  ),

  facegroups: oneBodyCommand(
    'facegroups',
    MESH_BODY,
    {
      name: 'Generate Face Groups',
      tip: 'Gathers the triangles of a mesh into smooth faces.',
      icon: 'meshgroups',
      after() {
        A.showFaceGroups = true;
      },
    },
    {
      name: 'Face Groups',
      defaults: (record: Edited<'facegroups'>) => ({
        gtype: record?.gtype || 'fast',
        angle: record?.angle || 20,
        minTris: record?.minTris || 4,
      }),
      fields: [
        {
          ...choice('gtype', 'Type', ['fast', 'Fast', 'meshgroups'], ['accurate', 'Accurate', 'meshgroups']),
          onChange(type, { values }) {
            values.angle = type === 'accurate' ? 10 : 20;
          },
        },
        { ...angle('angle', 'Angle Threshold'), otherwise: 20 },
        { ...plain('minTris', 'Smallest Group (triangles)', 1), otherwise: 1 },
      ],
      record: v => ({
        gtype: v.gtype,
        angle: v.angle,
        minTris: Math.max(1, Math.round(v.minTris) || 1),
      }),
    },
  ),

  erasefill: oneBodyCommand(
    'erasefill',
    MESH_BODY,
    {
      name: 'Erase and Fill',
      tip: 'Takes faces out of a mesh and closes the holes.',
      icon: 'boundary',
      presel: undefined,
    },
    {
      defaults: (record: Edited<'erasefill'>) => ({
        pts: (record?.points ?? []).flatMap(p => pointPicks(p)),
        fill: record?.fill !== false,
      }),
      fields: [
        pickMany('pts', 'Faces', 'points', 'click the face groups to erase'),
        check('fill', 'Fill Holes'),
      ],
      record(v) {
        needed(v.pts, 'Click the faces to erase');
        return { points: pts(v.pts), fill: v.fill };
      },
    },
  ),

  meshgroups: {
    name: 'Display Mesh Face Groups',
    tip: 'Shows or hides the colours of face groups.',
    run() {
      A.showFaceGroups = A.showFaceGroups === false;
      displayFaceGroups();
      toast(A.showFaceGroups ? 'Showing mesh face groups' : 'Mesh face groups hidden');
    },
  },
});
