// Windows that tell of the bodies: their properties, what their material costs the climate, how the screws sit.
import { visibleBodies } from '../document/visible';
import { html } from 'lit-html';
import { roundTo } from '../../base/numbers';
import { NUTS, SCREWS, stackOf } from '../../engine/inspect/fastener-stack';
import { RayTree } from '../../engine/inspect/ray-tree';
import { bodyInfo } from '../../engine/kernel';
import type { BodyRecord } from '../../engine/kernel/types';
import { icon } from '../../ui/icon';
import { modal, toast } from '../../ui/messages';
import { table } from '../../ui/table';
import { displayedBody } from '../display/displayed-body';
import { bodyName } from '../document/names';
import { bodyMass } from '../looks/mass';
import { builtIn } from '../looks/materials';
import { A } from '../state';
import { centreOf } from './centre-of-mass';
import { asSeen, selectedOr, trianglesOf } from './shown';

const report = (title: string, content: unknown) =>
  modal(title, html`<div class="mbody scroll findings">${content}</div>`);

function propertiesOf(body: BodyRecord) {
  const { material, density, mass } = bodyMass(body);
  const seen = asSeen(body);
  const info = bodyInfo(seen);
  const centre = centreOf(seen)?.map(v => roundTo(v, 2).toFixed(2));
  const rows = [
    ['Physical Material', material],
    ['Density', `${density} g/cm³`],
    ['Mass', `${(body.surface ? 0 : mass).toFixed(3)} g`],
    ['Volume', `${info.volume_mm3} mm³`],
    ['Area', `${info.area_mm2} mm²`],
    ['Bounding Box', `${info.size.join(' × ')} mm`],
    ['Center of Mass', centre ? `${centre.join(', ')} mm` : '-'],
    ['Faces / Edges', `${info.faces} / ${info.edges}`],
  ];
  return html`<h3>${icon('body')}${bodyName(body)}</h3>${table([], rows)}`;
}

export function showProperties(): void {
  const bodies = selectedOr(A.result.bodies);
  if (bodies.length) report('PROPERTIES', bodies.map(propertiesOf));
  else toast('Nothing to show properties for yet');
}

export function sustainability(): void {
  const rows = visibleBodies().map(body => {
    const { material, mass } = bodyMass(body);
    const known = builtIn(material.replace(' (default)', ''));
    const kg = body.surface ? 0 : mass / 1000;
    return { name: bodyName(body), material, kg, co2: known ? kg * known.co2 : null };
  });
  const weight = (kg: number, decimals: number) =>
    kg >= 1 ? `${kg.toFixed(2)} kg` : `${(kg * 1000).toFixed(decimals)} g`;
  const total = (key: 'kg' | 'co2') => rows.reduce((sum, row) => sum + (row[key] ?? 0), 0).toFixed(2);
  const cells = rows.map(row => [
    row.name,
    row.material,
    weight(row.kg, 1),
    row.co2 === null ? '—' : weight(row.co2, 0),
  ]);
  const content = html`
    ${table(['Body', 'Material', 'Mass', 'Embodied CO₂e'], cells)}
    <p><b>Total: ${total('kg')} kg of material · about ${total('co2')} kg CO₂e</b></p>
    <p class="dim">Rough cradle-to-gate estimate using typical figures per kg of material (ICE-style averages).
      Recycled content, the supplier and the process (machining scrap, printing waste, shipping) can change this a
      lot — use it to compare options, not as a certified number. Custom materials show — until you know their
      factor.</p>`;
  if (rows.length) report('SUSTAINABILITY INSIGHTS', content);
  else toast('Nothing to estimate yet');
}

export function fastenerStack(): void {
  const { bodies } = A.result;
  const ofType = (types: string[]) => bodies.filter(body => types.includes(body.fastenerInfo?.ftype ?? ''));
  const screws = ofType(SCREWS);
  if (!screws.length) {
    toast('Insert a fastener first (Insert › Fastener)');
    return;
  }
  const trees = (some: BodyRecord[]) =>
    some.flatMap(body => displayedBody(body.key) ?? []).map(shown => new RayTree(trianglesOf(shown)));
  const parts = trees(visibleBodies().filter(body => !body.fastener && !body.surface));
  const nuts = trees(ofType(NUTS));
  const cells = screws.map(({ name, fastenerInfo }) => {
    const { within, verdict, warning } = stackOf(fastenerInfo!, parts, nuts);
    const result = html`<span class=${warning ? 'doubtful' : ''}>${verdict}</span>`;
    return [name, `${fastenerInfo!.length}\u00a0mm`, `${within.toFixed(1)}\u00a0mm`, result];
  });
  report(
    'FASTENER STACK ANALYSIS',
    html`${table(['Fastener', 'Length', 'Material along axis', 'Result'], cells)}
      <p class="dim">Checked along each fastener's axis through the visible bodies. Rule of thumb: thread
        engagement of at least 1× the diameter in steel, 1.5–2× in aluminium or plastic.</p>`,
  );
}
