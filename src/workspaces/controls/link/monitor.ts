// The panel over the sheet that shows the controller's inputs, outputs and markers.
import { html, nothing, render } from 'lit-html';
import { A } from '../../../app/state';
import { getBit } from '../../../engine/controls';
import type { Group, LinkRow, PlcLink } from '../../../engine/plclink';
import { toast } from '../../../ui/messages';
import { ui } from '../core';
import { ctPlcStop, drawLink, type LiveLink, plc, tableNow } from './session';

/**
 * Markers beyond this number are summed up in one line, so a large program does not stretch the
 * panel.
 */
const MOST_MARKERS = 24;
const WIRING_TIP =
  'NO: the input is on when the device is operated. NC: the input is on until it is operated (a stop button wired normally closed).';

/**
 * Values that have not arrived are undefined and show as off, the same as a real false.
 */
const lamp = (on: unknown) => html`<i class="lamp" aria-checked=${!!on}></i>`;
const point = (on: unknown, op: string, tags: string[], more: unknown) => html`
  <div class="point">
    ${lamp(on)}<b>${op}</b><span class=${tags.length ? 'grow' : 'grow faint'}>${tags.join(', ') || 'not used'}</span>${more}
  </div>`;
/**
 * Several tags can share one point, so this gives a list, which is empty for an unused point.
 */
const tagsAt = (rows: LinkRow[], n: number) => rows.filter(row => row.n === n).map(row => row.tag);
/**
 * Counts from 1 as the terminals do: upTo(4) gives 1, 2, 3, 4.
 */
const upTo = (count: number) => Array.from({ length: count }, (_, i) => i + 1);

/**
 * Draws nothing for a group the link does not have. Values count as stale only once some have been
 * read, so a group still waiting for its first answer shows its normal remark instead of the
 * warning.
 */
function section(link: PlcLink, group: Group, title: string, remark: string, rows: unknown) {
  if (!link.has[group]) return nothing;
  const stale = link.values[group].length > 0 && !link.isFresh(group);
  const said = stale
    ? html`<small class="bad">no answer for over 2 s: old values</small>`
    : html`<small class="faint">${remark}</small>`;
  return html`<section data-group=${group} ?data-stale=${stale}><h3>${title} ${said}</h3>${rows}</section>`;
}

function wiring(op: string) {
  const closed = !!A.controls?.linkInv?.[op];
  // The copy also covers a project without linkInv. An input that was closed has its key deleted
  // and not set to false, so the map holds only the NC inputs: flipping I1 in { I1: true } leaves
  // it empty. The change is reported before the panel is redrawn.
  const flip = () => {
    ui.proj.linkInv = { ...ui.proj.linkInv, [op]: true };
    if (closed) delete ui.proj.linkInv[op];
    ui.changed();
    drawLink();
  };
  return html`<button class="btn" title=${WIRING_TIP} @click=${flip}>${closed ? 'NC' : 'NO'}</button>`;
}

function inputs({ link }: LiveLink) {
  // Terminals count from 1 and the values from 0, so I1 shows values.I[0]. The NO / NC button
  // appears only for inputs that some tag uses.
  const rows = upTo(8).map(n => {
    const tags = tagsAt(tableNow().rows.I, n);
    return point(link.values.I[n - 1], `I${n}`, tags, tags.length ? wiring(`I${n}`) : nothing);
  });
  return section(link, 'I', 'Inputs', 'click NO / NC to match how each one is wired', rows);
}

function outputs({ link }: LiveLink) {
  const { sim } = ui;
  const rows = upTo(4).map(n => {
    const [tags, real] = [tagsAt(tableNow().rows.Q, n), !!link.values.Q[n - 1]];
    // Without a simulator or a tag there is nothing to compare, so only the real state is shown.
    if (!sim || !tags.length) return point(real, `Q${n}`, tags, nothing);
    // When several tags share an output, the first one stands for the simulated side.
    const simulated = getBit(sim.st, tags[0]);
    const verdict =
      real === simulated
        ? html`<small class="good">same</small>`
        : html`<small class="bad">different</small>`;
    // The verdict is left out while the real values are old, since it would compare them with a
    // newer simulation; the simulated lamp stays.
    return point(real, `Q${n}`, tags, html`${link.isFresh('Q') ? verdict : nothing}${lamp(simulated)}`);
  });
  return section(
    link,
    'Q',
    'Outputs',
    sim ? 'real PLC, then Kelderon' : 'press Run to compare with Kelderon',
    rows,
  );
}

/**
 * Shows as many inputs as there are values, so the section is absent until the first reading.
 * Index 0 is labelled IA1.
 */
function analog({ link }: LiveLink) {
  const values = link.values.IA.map((value, i) => html`<span>IA${i + 1} <b>${value}</b></span>`);
  return values.length
    ? section(link, 'IA', 'Analog inputs', '', html`<div class="point">${values}</div>`)
    : nothing;
}

/**
 * Lists only the markers in the current tag table. With 30 of them, 24 are shown, followed by "and
 * 6 more".
 */
function markers({ link, writer }: LiveLink) {
  const all = tableNow().rows.M;
  if (!all.length) return nothing;
  const rows = all
    .slice(0, MOST_MARKERS)
    .map(({ n, op, tag }) =>
      point(
        link.values.M[n - 1],
        op,
        [tag],
        writer.sent.has(op) ? html`<small class="faint">sent</small>` : nothing,
      ),
    );
  if (all.length > MOST_MARKERS) rows.push(html`<p class="faint">and ${all.length - MOST_MARKERS} more</p>`);
  return section(
    link,
    'M',
    'Markers',
    writer.isWriting ? 'screen buttons are sent to the PLC' : 'watching only',
    rows,
  );
}

/**
 * An error takes the place of the response time. Driving the simulator is claimed only when inputs
 * were asked for, the link has them and their values are fresh.
 */
function footer({ link, opts }: LiveLink) {
  const driving =
    link.has.I && link.isFresh('I') ? 'real inputs drive the simulator' : 'no inputs to drive the simulator';
  return html`<footer class="faint">
    ${link.lastError ? html`<b class="bad">${link.lastError}</b>` : `answering in ${link.lastMs} ms`} ·
    ${opts.inputs ? driving : 'inputs watched only'}${link.offKnown ? '' : ' · numbering assumed'}</footer>`;
}

/**
 * Stops the link first, so the message appears once the watching has ended.
 */
function disconnect(): void {
  ctPlcStop();
  toast('Disconnected from the easyE4');
}

const monitor = (live: LiveLink) => html`
  <header>
    <b>easyE4</b>
    <span class="grow dim">${live.opts.host} <span class=${live.link.lastError ? 'bad' : 'good'}>●</span></span>
    <button class="btn" title="Stop watching the PLC" @click=${disconnect}>Disconnect</button>
  </header>
  ${inputs(live)}${outputs(live)}${analog(live)}${markers(live)}
  ${[...live.link.notes].map(note => html`<p class="advice">${note}</p>`)}
  ${footer(live)}`;

// Gives drawLink its body, so the calls made here and in the session end up in this function. The
// attribute on the sheet follows the link even while the workspace is hidden; the panel is removed
// when the link is gone, and is rendered only while the workspace is shown.
drawLink.fill(() => {
  ui.el.toggleAttribute('data-linked', !!plc);
  if (!plc) document.getElementById('ctPlc')?.remove();
  else if (ui.shown) render(monitor(plc), ui.panel('ctPlc'));
});
