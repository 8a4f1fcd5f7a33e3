// Thread: the standard thread that fits a picked hole or shaft, cut or only noted.
import { fitOnce } from '../../kit/fitting';
import { needed } from '../../kit/needed';
import { check, choice, info, length, pickOne } from '../../kit/rows';
import { type ThreadFit, THREADS, threadSizeForFace } from '../../kit/sizes';
import { facePicks } from '../../kit/stored';
import { addCommands, command, made } from '../../table';
import type { Edited } from '../../types';

function take(values: { size: string; pitch: number; internal: boolean }, fit?: ThreadFit | null): void {
  if (fit) Object.assign(values, fit, { pitch: THREADS[fit.size] });
}

const thread = command({
  name: 'Thread',
  tip: 'Cuts a screw thread on a shaft or in a hole.',
  feature: 'thread',
  presel: { key: 'face', accept: item => item.kind === 'face' && !item.planar },
  defaults: (record: Edited<'thread'>) => ({
    face: facePicks(record?.face?.o),
    modeled: record ? !!record.modeled : true,
    ttype: 'iso',
    size: record?.size ?? 'M6',
    pitch: record?.pitch ?? 1,
    length: record?.length ?? 10,
    dir: record?.lefthand ? 'left' : 'right',
    internal: !!record?.internal,
    _sizedFor: '',
    /** By thread type. Both are measured at the pick: the preview takes the plain face away. */
    _fits: {} as Record<string, ThreadFit | null>,
  }),
  fields: () => [
    pickOne('face', 'Faces', 'faces', 'a round face'),
    check('modeled', 'Modeled'),
    {
      ...choice('ttype', 'Thread Type', ['iso', 'ISO Metric profile'], ['unc', 'ANSI Unified Screw Threads']),
      onChange: (type, { values }) => take(values, values._fits[type]),
    },
    {
      ...choice('size', 'Size', ...Object.keys(THREADS).map((size): [string, string] => [size, size])),
      onChange(size, { values }) {
        values.pitch = THREADS[size];
        values._fits = {};
      },
    },
    length('pitch', 'Pitch', 0.05),
    length('length', 'Length'),
    choice('dir', 'Direction', ['right', 'Right hand'], ['left', 'Left hand']),
    check('internal', 'Internal (hole)'),
    info(
      'Modeled threads cut the real helix into the part (slow for long threads). Unchecked = cosmetic, no geometry.',
    ),
  ],
  build(v) {
    const face = needed(v.face, 'Pick a round face', 'face');
    if (face.faceId !== null)
      fitOnce(v, `${face.body}:${face.faceId}`, () => {
        v._fits = { iso: threadSizeForFace(face, 'iso'), unc: threadSizeForFace(face, 'unc') };
        take(v, v._fits[v.ttype]);
      });
    const { modeled, pitch, length, internal, size } = v;
    return made('thread', {
      name: 'Thread',
      face: { o: face.point },
      modeled,
      pitch,
      length,
      lefthand: v.dir === 'left',
      internal,
      size,
    });
  },
});

addCommands({ thread });
