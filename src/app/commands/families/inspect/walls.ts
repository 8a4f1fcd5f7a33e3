// Analyses that last as long as their dialog: wall thickness, reach and isocurves; and the rules for walls.
import { html, nothing } from 'lit-html';
import { isocurves } from '../../../../engine/inspect/curves';
import { isTooThin } from '../../../../engine/inspect/thickness.job';
import { MOST_TRIANGLES } from '../../../../engine/inspect/triangles';
import { attempt, facesOf, surfaceType } from '../../../../engine/kernel/occt';
import { toast } from '../../../../ui/messages';
import { lineSet } from '../../../../viewer/analysis/marks';
import { covers } from '../../../../viewer/analysis/shading';
import { orSay } from '../../../document/say';
import { markChanged } from '../../../document/title';
import { draftDir } from '../../../inspect/analyses';
import { clearRayShading, setAccess, setThickness } from '../../../inspect/ray-shading';
import { markBodies, setMarks, shownBodies } from '../../../inspect/shown';
import { bodiesOf } from '../../../selection/bodies';
import type { PlasticRules, PullValues } from '../../../inspect/state';
import type { SelectionItem } from '../../../selection/types';
import { A } from '../../../state';
import { renderDialog } from '../../dialog/dialog';
import { bodiesFor } from '../../kit/picks';
import { info } from '../../kit/rows';
import { addCommands, command } from '../../table';
import type { Caption, CommandDef } from '../../types';
import { bodiesField, directionField, FLIP, resultField } from './fields';

interface Bodies {
  bodies: SelectionItem[];
}

/** Shows once the values have been still for a while; a change, or the end of the dialog, stops what is under way. */
function delayed<V>(
  ms: number,
  show: (values: V, signal: AbortSignal) => Promise<Caption | null>,
  clear: () => void,
): Pick<CommandDef<V>, 'live' | 'onClose'> {
  let pending: AbortController | undefined;
  return {
    live(cmd) {
      pending?.abort();
      const { signal } = (pending = new AbortController());
      setTimeout(async () => {
        const result = !signal.aborted && (await orSay(show(cmd.values, signal)));
        if (!result) return;
        cmd.result = result;
        renderDialog();
      }, ms);
    },
    onClose() {
      pending?.abort();
      clear();
    },
  };
}

const passedOver = (names: string[]) =>
  names.length
    ? html`<p class="doubtful">Not measured, with over ${MOST_TRIANGLES.toLocaleString('en')} triangles: ${names.join(', ')}.</p>`
    : nothing;

const minimumWall = (): number => Number(A.plasticRules?.min) || 1.2;

async function validation({ bodies }: Bodies, signal: AbortSignal): Promise<Caption | null> {
  const min = minimumWall();
  const found = await setThickness(min, bodiesOf(bodies), signal);
  if (!found) return null;
  const { thinnest, skipped } = found;
  const measured = `(thinnest ${thinnest.toFixed(2)} mm)`;
  const verdict = !Number.isFinite(thinnest)
    ? html`<b class="doubtful">No wall was measured.</b>`
    : isTooThin(thinnest, min)
      ? html`<b class="faulty">Walls thinner than ${min} mm</b> ${measured} — shown in red.`
      : html`<b class="sound">All ${skipped.length ? 'measured ' : ''}walls are at least ${min} mm</b> ${measured}.`;
  const draft = Number(A.plasticRules?.draft);
  const advice = draft > 0 ? html`<br>For a ${draft}° draft check use Draft Analysis.` : nothing;
  return html`<div>${verdict}${advice}${passedOver(skipped)}</div>`;
}

async function thicknessLive({ bodies, min }: Bodies & { min: number }, signal: AbortSignal) {
  const found = await setThickness(min, bodiesOf(bodies), signal);
  if (!found) return null;
  const text = Number.isFinite(found.thinnest)
    ? html`Thinnest wall found: <b>${found.thinnest.toFixed(2)} mm</b> — red is under the minimum, yellow is close to it.`
    : 'No walls found';
  return html`<div>${text}${passedOver(found.skipped)}</div>`;
}

async function reach(values: Bodies & PullValues, signal: AbortSignal) {
  const found = await setAccess(draftDir(values), bodiesOf(values.bodies), signal);
  return (
    found &&
    html`<div>Green faces can be reached from the direction; red faces can't. <b>${found.percent}%</b> of the surface
      is reachable.${passedOver(found.skipped)}</div>`
  );
}

type IsoValues = Bodies & { count: number; planar: boolean };

async function drawIso({ bodies, count, planar }: IsoValues) {
  const marks = shownBodies()
    .filter(({ key, shape }) => covers(bodiesOf(bodies), key) && !shape.faceted)
    .flatMap(({ key, shape }) => {
      const lines = facesOf(shape)
        .filter(face => planar || surfaceType(face) !== 'PLANE')
        .flatMap(face => attempt(() => isocurves(face, count)) ?? []);
      const drawn = (way: 'u' | 'v', colour: string) => ({
        on: key,
        mark: lineSet(
          lines.flatMap(face => face[way]),
          colour,
          5,
        ),
      });
      return [drawn('u', '#d9534f'), drawn('v', '#2f8be0')];
    });
  markBodies('iso', marks);
  return null;
}

const STARTING_VALUES: Record<PlasticRules['process'], Omit<PlasticRules, 'process'>> = {
  fdm: { nominal: 2, min: 1.2, draft: 0 },
  sla: { nominal: 1.5, min: 0.8, draft: 0 },
  molded: { nominal: 2.5, min: 1.5, draft: 1 },
};

addCommands({
  plasticrules: command<PlasticRules>({
    name: 'Plastic Rules',
    icon: 'params',
    defaults: () => ({ process: 'fdm', nominal: 2, min: 1.2, draft: 1, ...A.plasticRules }),
    fields: () => [
      {
        key: 'process',
        type: 'select',
        label: 'Process',
        options: [
          ['fdm', '3D printing (FDM)', 'insmesh'],
          ['sla', '3D printing (resin)', 'insmesh'],
          ['molded', 'Injection molded', 'shell'],
        ],
        onChange: (process: PlasticRules['process'], cmd) =>
          Object.assign(cmd.values, STARTING_VALUES[process]),
      },
      { key: 'nominal', type: 'number', label: 'Nominal Wall', step: 0.1 },
      { key: 'min', type: 'number', label: 'Minimum Wall', step: 0.1 },
      { key: 'draft', type: 'number', label: 'Draft Angle', unit: 'deg', step: 0.5 },
      info(
        "Starting values only — use your printer, resin or molder's numbers. Thickness Analysis and Geometry Validation check against these.",
      ),
    ],
    onClose({ values }, ok) {
      if (!ok) return;
      A.plasticRules = { ...values };
      markChanged();
      toast('Plastic rules saved with the design');
    },
  }),
  geomvalidation: command<Bodies>({
    name: 'Geometry Validation',
    icon: 'draftan',
    defaults: () => ({ bodies: [] }),
    fields: () => [bodiesField(), resultField('Checks walls against your Plastic Rules (red = too thin).')],
    ...delayed(40, validation, clearRayShading),
  }),
  thickness: command<Bodies & { min: number }>({
    name: 'Thickness Analysis',
    icon: 'curvmap',
    presel: bodiesFor('bodies'),
    defaults: () => ({ bodies: [], min: minimumWall() }),
    fields: () => [
      bodiesField(),
      { key: 'min', type: 'number', label: 'Minimum Thickness', step: 0.1 },
      resultField('Red is under the minimum, yellow is close to it.'),
    ],
    ...delayed(40, thicknessLive, clearRayShading),
  }),
  access: command<Bodies & PullValues>({
    name: 'Accessibility Analysis',
    icon: 'draftan',
    presel: bodiesFor('bodies'),
    defaults: () => ({ bodies: [], dir: [], flip: false }),
    fields: () => [
      bodiesField(),
      directionField('straight down from +Z'),
      FLIP,
      resultField(
        'Green faces can be reached from the direction (a tool coming down, or the top half of a mould); red faces are facing away or hidden behind other geometry.',
      ),
    ],
    ...delayed(40, reach, clearRayShading),
  }),
  isocurve: command<IsoValues>({
    name: 'Isocurve Analysis',
    presel: bodiesFor('bodies'),
    defaults: () => ({ bodies: [], count: 8, planar: false }),
    fields: () => [
      bodiesField(),
      { key: 'count', type: 'number', label: 'Lines per Face', unit: '', step: 1 },
      { key: 'planar', type: 'check', label: 'Include Flat Faces' },
      info(
        'Red = U lines, blue = V lines. Evenly spaced, smoothly bending lines mean a well-built surface; bunched or kinked lines show distortion.',
      ),
    ],
    ...delayed(80, drawIso, () => setMarks('iso')),
  }),
});
