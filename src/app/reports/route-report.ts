// The window ROUTE REPORT.
import { html } from 'lit-html';
import { csvText } from '../../base/csv';
import { ftIn } from '../../engine/routing';
import { numberField } from '../../ui/number-field';
import { markChanged } from '../document/title';
import { A } from '../state';
import { row, table } from '../../ui/table';
import { showReport } from './report';
import { type RouteRow, routeRows, schematicWires } from './route-rows';
import { slack } from './route-slack';

/** The wires of the schematic, each with the longest route that carries it. */
const wiresToCut = (routes: RouteRow[]) =>
  schematicWires().map(wire => {
    // The schematic's number is turned into a string because `includes` compares strictly and the
    // routes hold strings.
    const lengths = routes
      .filter(route => route.wires.includes(String(wire.wire)))
      .map(route => route.length);
    // `Math.max` of nothing would be -Infinity, so a wire that no route carries gets undefined.
    // One that runs through routes of 800 and 1200 mm gets 1200: the lengths are not added.
    const routed = lengths.length ? Math.max(...lengths) : undefined;
    // With 10 % slack, 2000 mm become 2200. Without a routed length there is no cut length either.
    return { ...wire, routed, cut: routed && routed * (1 + slack() / 100) };
  });

export function routeReportCsv(): string {
  // One reading of the routes serves both tables, so they agree. The empty row further down
  // separates the two in the same file.
  const routes = routeRows();
  return csvText([
    ['Route', 'Type', 'Length (mm)', 'Length (ft-in)', 'Min bend (mm)', 'Wires', 'Fill %', 'Allowed %'],
    ...routes.map(({ name, kind, length, minBend, wires, fill }) => [
      name, kind, length.toFixed(1), ftIn(length), minBend?.toFixed(1), wires.join(' '), fill?.pct.toFixed(1), fill?.limitPct,
    ]), // biome-ignore format: a row
    [],
    ['Wire', 'From', 'To', 'Routed (mm)', 'Cut length (mm)'],
    ...wiresToCut(routes).map(({ wire, from, to, routed, cut }) => [
      wire,
      from,
      to,
      routed?.toFixed(0),
      cut?.toFixed(0),
    ]),
  ]);
}

function routeLine({ name, length, minBend, bend, wires, fill }: RouteRow) {
  const asked = `R${bend.toFixed(0)}`;
  // The 0.01 absorbs rounding: for an asked radius of 20, a bend of 19.995 passes and one of 15 is
  // tight. Null means there is no radius to compare, and then just the asked one is shown.
  const tight = minBend !== null && minBend < bend - 0.01;
  return row([
    name,
    `${ftIn(length)} (${length.toFixed(0)} mm)`,
    tight ? html`<b class="beyond">tight: R${minBend.toFixed(0)} &lt; ${asked}</b>` : asked,
    html`<span class="names">${wires.join(', ')}</span>`,
    fill
      ? html`<b class=${fill.ok ? 'within' : 'beyond'}>${fill.pct.toFixed(1)} % / ${fill.limitPct} %</b>`
      : '',
  ]);
}

/**
 * The heading and each cut length depend on the slack, so the whole report is made again after the
 * value is stored. The design counts as changed, because the slack is kept in the state and not in
 * the window.
 */
function setSlack(percent: number): void {
  A.routeSlack = percent;
  markChanged();
  showRouteReport();
}

export function showRouteReport(): void {
  const routes = routeRows();
  // These rows are made before the window because their number decides whether the schematic's
  // table is shown at all.
  const wires = wiresToCut(routes).map(({ wire, from, to, routed, cut }) =>
    row([
      wire,
      from,
      to,
      routed ? ftIn(routed) : html`<span class="dim">not routed</span>`,
      cut ? ftIn(cut) : '',
    ]),
  );
  const schematic = html`
    <h3>Schematic wires (cut length with ${slack()} % slack)</h3>
    ${table(['Wire', 'From', 'To', 'Routed', 'Cut Length'], wires)}`;
  showReport({
    title: 'ROUTE REPORT',
    tables: [
      table(
        ['Route', 'Length', 'Bends', 'Wires', 'Fill'],
        routes.map(routeLine),
        'No routes yet — use Create › Route.',
      ),
      wires.length ? schematic : '',
    ],
    setting: html`
      <label class="slack">Slack
        ${numberField('route-slack', slack(), { unit: '%', least: 0 }, setSlack)}
      </label>`,
    csv: { suffix: 'Routes', text: routeReportCsv, saved: 'Route report exported' },
  });
}
