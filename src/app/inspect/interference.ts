// Finds where bodies overlap, pair by pair with pauses for the page, and shows it in red.
import { html, nothing, type TemplateResult } from 'lit-html';
import { wait } from '../../base/wait';
import {
  obstacleIn,
  type Overlap,
  overlapOf,
  type Pair,
  pairsThatMayMeet,
} from '../../engine/inspect/interference';
import type { BodyRecord } from '../../engine/kernel/types';
import { attempt } from '../../engine/kernel/occt';
import { setStatus } from '../../ui/status';
import { overlapSolid } from '../../viewer/analysis/marks';
import { afterBodies } from '../display/bodies';
import { tessellate } from '../display/meshes';
import { designChanged } from '../document/hooks';
import { tellingBodyName } from '../document/names';
import { A } from '../state';
import { asSeen, setMarks } from './shown';

const SLICE_MS = 50;

designChanged.push(() => setMarks('interf'));

let compared: BodyRecord[] = [];
afterBodies.push(() => {
  const now = new Set(A.result.bodies.map(({ shape }) => shape));
  if (compared.every(({ shape }) => now.has(shape))) return;
  compared = [];
  setMarks('interf');
});

/** The readout; null when `isWanted` has turned false meanwhile. */
export async function computeInterference(
  bodies: BodyRecord[],
  isWanted: () => boolean,
): Promise<TemplateResult | null> {
  setMarks('interf');
  const pairs = pairsThatMayMeet(bodies.map(asSeen));
  const found: [Pair, Overlap][] = [];
  const unknown: Pair[] = [];
  let since = performance.now();
  try {
    for (const [i, pair] of pairs.entries()) {
      if (performance.now() - since > SLICE_MS) {
        setStatus(`Comparing bodies… ${Math.round((100 * i) / pairs.length)} % (Esc stops)`);
        await wait(0);
        if (!isWanted()) return null;
        since = performance.now();
      }
      const overlap = overlapOf(pair);
      if (overlap) found.push([pair, overlap]);
      else if (overlap === undefined) unknown.push(pair);
    }
  } finally {
    setStatus('Ready');
  }
  compared = bodies;
  setMarks(
    'interf',
    found.flatMap(([, { shape }]) => attempt(() => overlapSolid(tessellate(shape, 'medium').meshData)) ?? []),
  );
  return readout(bodies.length, found, unknown);
}

const named = (pair: Pair): string => pair.map(tellingBodyName).join(' ↔ ');

/** One sentence for each body that keeps pairs from being compared. */
function reasons(unknown: Pair[]): string[] {
  const told = [...new Set(unknown.flat())].map(body => [tellingBodyName(body), obstacleIn(body)]);
  return told.flatMap(([name, why]) => (why ? `${name} ${why}.` : []));
}

/** What is less than the digits show is no overlap of nothing. */
const amount = (volume: number): string => (volume < 0.005 ? 'less than 0.01' : volume.toFixed(2));

function readout(count: number, found: [Pair, Overlap][], unknown: Pair[]): TemplateResult {
  const overlaps = html`<b>${found.length} ${found.length > 1 ? 'interferences' : 'interference'} found</b> (shown in red):
    ${found.map(([pair, { volume }]) => html`<br>${named(pair)}: <b>${amount(volume)} mm³</b>`)}`;
  const doubt = html`<p class="doubtful"><b>Could not be compared:</b>${unknown.map(pair => html`<br>${named(pair)}`)}${reasons(unknown).map(why => html`<br>${why}`)}</p>`;
  const clear = unknown.length ? nothing : `No interference between ${count} bodies.`;
  return html`<div>${found.length ? overlaps : clear}${unknown.length ? doubt : nothing}</div>`;
}
