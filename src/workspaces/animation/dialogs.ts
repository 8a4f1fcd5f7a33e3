// The dialogs that add actions. Each previews its actions at their end; none makes a feature.
import { openCommand } from '../../app/commands';
import { bodiesFor, storedBody } from '../../app/commands/kit/picks';
import { command } from '../../app/commands/table';
import type { CommandDef, DialogField, Option } from '../../app/commands/types';
import { bodiesOf } from '../../app/selection/bodies';
import type { SelectionItem } from '../../app/selection/types';
import { A } from '../../app/state';
import { scale, type Vec3 } from '../../base/vec';
import type { ExplodeLevel } from '../../engine/storyboard/explode';
import type { StoryboardAction, TransformAction, WorldAxis } from '../../engine/storyboard/types';
import { toast } from '../../ui/messages';
import { animApply, animCenter, preview } from './stage';
import { explodeActions, putActions, timed } from './storyboards';

/** Without actions, OK says what is `missing` and stays open. */
function adding<V>(actionsOf: (values: V) => StoryboardAction[], missing?: string): CommandDef<V> {
  // The preview, the drag and OK all build their actions with the same actionsOf, so what is seen
  // is what is added. Spread the result last in a command, after its own fields.
  return {
    live: cmd => preview(cmd, actionsOf(cmd.values)),
    // While an arrow is dragged the pose is applied at once, in addition to the preview that live
    // sets up.
    dragMove(cmd) {
      preview(cmd, actionsOf(cmd.values));
      animApply();
      return true;
    },
    onOk({ values }) {
      const actions = actionsOf(values);
      if (!actions.length && missing) toast(missing);
      putActions(actions);
      // False keeps the dialog open. That happens only for an empty result with a message;
      // autoExplode gives no message, so its dialog closes even when there was nothing to explode.
      return actions.length > 0 || !missing;
    },
  };
}

/**
 * The usual value serves as the field's zero setting. Builders repeat the same fallback, so change
 * both together: duration(1) goes with `v.duration || 1`.
 */
const duration = (usual: number) =>
  ({
    key: 'duration',
    type: 'number',
    label: 'Duration',
    unit: 's',
    step: 0.5,
    least: 0.1,
    zero: usual,
  }) as const;
const components = (hint: string) =>
  ({ key: 'bodies', type: 'sel', filter: 'bodies', label: 'Components', hint }) satisfies DialogField & {
    key: 'bodies';
  };

/**
 * Unit directions with the colours of their arrows. An entry is spread straight into a handle, and
 * its direction is multiplied by a distance in pullOf.
 */
const AXES: Record<WorldAxis, { n: Vec3; color: number }> = {
  x: { n: [1, 0, 0], color: 0xe84c3d },
  y: { n: [0, 1, 0], color: 0x4caf50 },
  z: { n: [0, 0, 1], color: 0x3d7de8 },
};
const AXIS_NAMES = Object.keys(AXES) as WorldAxis[];
const axisOption = (axis: string): Option => [axis, axis.toUpperCase()];

// ---------- transform

interface TransformValues extends Record<WorldAxis | 'angle' | 'start' | 'duration', number> {
  /** Of the action that is edited. */
  id?: string;
  bodies: SelectionItem[];
  axis: WorldAxis;
}

/**
 * Hands the action from editAction to the defaults of the dialog. It is set only while openCommand
 * runs, so the defaults have to be read before that call returns.
 */
let edited: TransformAction | undefined;

/**
 * Transforms alone can be edited here; for other kinds the call does nothing.
 */
export function editAction(action: StoryboardAction): void {
  if (action.kind !== 'transform') return;
  edited = action;
  // Cleared so that the dialog starts with the bodies of the action and not with whatever was
  // selected.
  A.selection = [];
  openCommand('anim_transform');
  // Without this the next ordinary opening would fill in the old action and replace it under its
  // id.
  edited = undefined;
}

/**
 * An edited action keeps its id, while a new one takes the id from timed. The pivot is worked out
 * anew from the bodies chosen now, not carried over from the edited action.
 */
function transformOf(v: TransformValues): TransformAction[] {
  const bodies = bodiesOf(v.bodies);
  if (!bodies.length) return [];
  // An empty or zero duration becomes 1 and a tiny one is raised: 0.03 gives 0.1. A start of -2
  // gives 0.
  const action = timed('Transform', bodies, Math.max(0.1, v.duration || 1), Math.max(0, v.start || 0));
  const t: Vec3 = [v.x || 0, v.y || 0, v.z || 0];
  return [
    {
      ...action,
      id: v.id ?? action.id,
      kind: 'transform',
      t,
      axis: v.axis,
      angle: v.angle || 0,
      pivot: animCenter(bodies),
    },
  ];
}

export const transform = command<TransformValues>({
  presel: bodiesFor('bodies'),
  // For a new action the start is the playhead and the end lies one second later. An edited one
  // that runs from 2 to 3.5 opens with start 2 and duration 1.5.
  defaults() {
    const {
      id,
      bodies = [],
      t = [0, 0, 0],
      axis = 'z',
      angle = 0,
      start = A.anim.time,
      end = start + 1,
    } = edited ?? {};
    return {
      id,
      bodies: bodies.flatMap(storedBody),
      x: t[0],
      y: t[1],
      z: t[2],
      axis,
      angle,
      start,
      duration: end - start,
    };
  },
  fields: () => [
    components('bodies / components that move'),
    { key: 'gT', type: 'group', label: 'Translate' },
    ...AXIS_NAMES.map(key => ({
      key,
      type: 'number' as const,
      label: `${key.toUpperCase()} Distance`,
      otherwise: 0,
    })),
    { key: 'gR', type: 'group', label: 'Rotate' },
    { key: 'axis', type: 'select', label: 'Axis', options: AXIS_NAMES.map(axisOption) },
    { key: 'angle', type: 'number', label: 'Angle', unit: 'deg', otherwise: 0 },
    { key: 'gTime', type: 'group', label: 'Timing' },
    { key: 'start', type: 'number', label: 'Start', unit: 's', step: 0.5, least: 0, otherwise: 0 },
    duration(1),
  ],
  manip({ values }) {
    const o = animCenter(bodiesOf(values.bodies));
    const arrow = (key: WorldAxis) => ({
      key,
      o,
      ...AXES[key],
      tip: `${key.toUpperCase()} Distance`,
      unit: 'mm',
      rel: true,
    });
    // All three arrows stand on the common centre of the chosen bodies, so there are none until
    // something is chosen.
    return values.bodies.length ? AXIS_NAMES.map(arrow) : [];
  },
  ...adding(transformOf, 'Select the components to move'),
});

// ---------- explosions

type ExplodeValues = Record<'scale' | 'duration', number>;

/**
 * A scale of zero or an empty one counts as 0.5. The level decides whether components or single
 * bodies move apart; the text is just the hint in the dialog.
 */
export const autoExplode = (level: ExplodeLevel, text: string) =>
  command<ExplodeValues>({
    defaults: () => ({ scale: 0.5, duration: 1.5 }),
    fields: () => [
      { key: 'scale', type: 'number', label: 'Explosion Scale', unit: '×', step: 0.1, zero: 0.5 },
      duration(1.5),
      { key: 'info', type: 'info', text },
    ],
    ...adding((v: ExplodeValues) => explodeActions(v.scale || 0.5, level, Math.max(0, v.duration || 1.5))),
  });

interface PullValues {
  bodies: SelectionItem[];
  dir: WorldAxis | `-${WorldAxis}`;
  distance: number;
  duration: number;
}

/**
 * The last letter names the axis and a leading minus turns it round: '-y' takes the direction of y
 * and multiplies it by -1.
 */
const wayOf = ({ dir }: PullValues): Vec3 => scale(AXES[dir.at(-1) as WorldAxis].n, dir[0] === '-' ? -1 : 1);

/**
 * A pure shift: with angle 0 the axis and pivot have no effect and merely complete the type.
 * Direction '-x' with distance 20 moves the bodies 20 mm towards negative x.
 */
function pullOf(v: PullValues): TransformAction[] {
  if (!v.bodies.length) return [];
  const action = timed('Explode', bodiesOf(v.bodies), Math.max(0.1, v.duration || 1));
  return [
    {
      ...action,
      kind: 'transform',
      t: scale(wayOf(v), v.distance || 0),
      axis: 'z',
      angle: 0,
      pivot: [0, 0, 0],
    },
  ];
}

export const manualExplode = command<PullValues>({
  presel: bodiesFor('bodies'),
  defaults: () => ({ bodies: [], dir: 'z', distance: 20, duration: 1 }),
  fields: () => [
    components('the components to pull out'),
    {
      key: 'dir',
      type: 'select',
      label: 'Direction',
      options: ['x', 'y', 'z', '-x', '-y', '-z'].map(axisOption),
    },
    { key: 'distance', type: 'number', label: 'Distance', otherwise: 0 },
    duration(1),
  ],
  manip: ({ values: v }) =>
    v.bodies.length
      ? [{ key: 'distance', o: animCenter(bodiesOf(v.bodies)), n: wayOf(v), tip: 'Distance', unit: 'mm' }]
      : [],
  ...adding(pullOf, 'Select the components to explode'),
});

// ---------- callout

interface CalloutValues {
  at: SelectionItem[];
  text: string;
  duration: number;
}

/**
 * An empty pick leaves pin undefined, which the first check turns away together with items that
 * are neither point nor face. A duration of 0 becomes 2, and 0.1 is raised to 0.2.
 */
function calloutOf({ at: [pin], text, duration }: CalloutValues): StoryboardAction[] {
  if (pin?.kind !== 'point' && pin?.kind !== 'face') return [];
  const action = timed(`Callout: ${text}`, bodiesOf([pin]), Math.max(0.2, duration || 2));
  return [{ ...action, kind: 'callout', at: pin.point, text: text || 'Callout' }];
}

/**
 * Takes only onOk from adding, so this dialog has no live preview, unlike the others. A face
 * selected beforehand is accepted as the place to attach to.
 */
export const callout = command<CalloutValues>({
  presel: { key: 'at', accept: item => item.kind === 'face' },
  defaults: () => ({ at: [], text: 'Callout', duration: 2 }),
  fields: () => [
    {
      key: 'at',
      type: 'sel',
      filter: 'points',
      single: true,
      label: 'Attach To',
      hint: 'a point on a component',
    },
    { key: 'text', type: 'text', label: 'Text' },
    duration(2),
  ],
  onOk: adding(calloutOf, 'Click a point on a component').onOk,
});
