// Why something that a record names is not there: most of it can be had back without picking anything again.
import { calledBody, evaluation } from './evaluation';
import type { FeatureRecord } from './types';

/** Undefined when the first does not come after the second in the timeline. */
export function comesLater(
  id: string | undefined,
  than: string | undefined,
  features: readonly FeatureRecord[],
) {
  const [at, own] = [id, than].map(one => features.findIndex(f => f.id === one));
  return own >= 0 && at > own ? features[at] : undefined;
}

/** The feature that makes a sketch, plane, component or body, as records name these. */
const makerOf = (key: string): FeatureRecord | undefined =>
  evaluation.features.find(({ id }) => id === key || key.startsWith(`${id}#`) || key.startsWith(`${id}:`));

/** What has become of it, and what brings it back. Undefined for what is deleted. */
function stateOf(key: unknown): [state: string, cure: string] | undefined {
  const maker = typeof key === 'string' ? makerOf(key) : undefined;
  if (!maker) return undefined;
  const name = maker.name ?? 'What this needs';
  if (maker.suppressed) return [`${name} is suppressed`, 'unsuppress it in the timeline'];
  if (comesLater(maker.id, evaluation.CUR?.f.id, evaluation.features))
    return [`${name} comes after this feature`, 'right-click this in the timeline and choose Move to End'];
  // A body may be gone because others took it in, but a sketch only when it has failed.
  return maker.type === 'sketch' ? [`${name} could not be built`, 'mend that first'] : undefined;
}

/** Whether a body is gone although the feature that makes it is at work: another one may have taken it in. */
export const isTakenIn = (key: unknown): boolean =>
  typeof key === 'string' && !!makerOf(key) && !stateOf(key);

/** A join may have made it a part of another body, as soon as it touches that. */
function wholeOf(key: unknown): [state: string, cure: string] | undefined {
  if (typeof key !== 'string') return undefined;
  const whole = evaluation.bodies.find(({ took }) => took?.includes(key));
  const part = evaluation.names[key] ?? 'it';
  return (
    whole && [
      `${part} is a part of ${calledBody(whole)} now`,
      'edit this feature and pick that one, or keep them apart',
    ]
  );
}

/** For a feature that goes on without it. */
export const whyMissing = (key: unknown, gone: string): string => stateOf(key)?.[0] ?? gone;

/** For one that cannot. `cure` is for what is deleted. */
export function notThere(key: unknown, gone: string, cure?: string): Error {
  const state = stateOf(key) ?? wholeOf(key);
  if (state) return new Error(`${gone}: ${state.join(' — ')}`);
  return new Error(cure ? `${gone} — ${cure}` : gone);
}

/** The cure where a part of an assembly is deleted. */
export const PICK_ANOTHER = 'edit this and pick another part, or delete it too';

/** A face or edge that was picked, and that the model no longer has. The dialog marks which it is. */
export const pickGone = (what: string): Error =>
  new Error(
    `${what} not found — the model no longer has what was picked. Edit this feature and pick it again`,
  );
