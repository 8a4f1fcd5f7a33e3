// Where a preview would hold the window up, as on a fine mesh, the model stays as it is until OK, and the tool is shown alone.
import { regenerate } from '../../engine/kernel';
import { solidsIn } from '../../engine/kernel/occt';
import type { RegenOptions, RegenResult, TooMuch } from '../../engine/kernel/types';
import { lookChanges, lookFor } from '../display/bodies';
import { A } from '../state';
import { confirmedFeatures } from './timeline';

const TOOL = ' tool ';
const SEEN_THROUGH = 0.5;

/** Most of a tool lies within the part. */
lookChanges.push(key => {
  if (!A.result.tooMuch?.tools.length || key.includes(TOOL)) return undefined;
  const look = lookFor(key);
  return { ...look, opacity: Math.min(look.opacity ?? 1, SEEN_THROUGH) };
});

export function withoutPreview(tooMuch: TooMuch, options: RegenOptions): RegenResult {
  const features = confirmedFeatures();
  const result = regenerate(features, features.length, options);
  const { id, name = '' } = A.cmd!.preview!;
  const isShown = new Set(result.bodies.map(({ shape }) => shape));
  const tools = tooMuch.id === id ? tooMuch.tools.filter(tool => !isShown.has(tool)) : [];
  const bodies = tools.flatMap(solidsIn).map((shape, i) => ({ key: `${id}${TOOL}${i}`, name, shape }));
  return { ...result, bodies: [...result.bodies, ...bodies], tooMuch: { id: tooMuch.id, tools } };
}
