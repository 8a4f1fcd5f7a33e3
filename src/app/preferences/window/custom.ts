// The rows that have a layout of their own. Each is given the controls that it holds.
import { html, type TemplateResult } from 'lit-html';
import { choice } from '../../../ui/form';
import { micon } from '../../../ui/icon';
import { row, table } from '../../../ui/table';
import type { CustomName } from '../rows';

/**
 * The fill goes straight into the CSS background, so it can be a colour, a variable or a gradient.
 */
const swatch = (fill: string) => html`<i class="swatch" style="background: ${fill}"></i>`;

/**
 * The order of the colours is that of the table headings in themeColours after the empty first
 * one: Board, Grid Dots, Grid Lines, Canvas, Dimmed, Indicator.
 */
const BOARD_COLOURS = {
  Dark: ['#10231a', '#5b6672', '#2b333c', '#14171c', '#4a525c', '#f2c94c'],
  Light: ['#e6f2e8', '#8a94a0', '#d5dae0', '#ffffff', '#b4bcc6', '#d97a1e'],
};

/**
 * One row for each symbol, numbered from 1, with sizes that rise from 0.2 mm by 0.05 mm. The
 * string is spread into characters, so another symbol at its end adds the next size.
 */
const DRILLS = [...'+×⊓◇⧖⋈⊕⊥✶✻⏀⊻'].map((symbol, i) => {
  // Counted in whole hundredths and divided last, so that the table shows clean decimals: the
  // third row gives 30 / 100 = 0.3, where 0.2 + 0.05 * 2 would give 0.30000000000000004.
  const mm = (20 + 5 * i) / 100;
  // A mil is 0.0254 mm, so 0.2 mm becomes 7.874 and is shown as 7.9.
  return [i + 1, symbol, mm, (mm / 0.0254).toFixed(1)];
});

const TOKEN_QUESTIONS = [
  ['What are tokens?', 'They pay for work that is done on a server instead of on your PC.'],
  ['What costs tokens in Kelderon?', 'Nothing. Every task runs on your PC.'],
  ['Do I have to buy any?', 'No. The local account never runs out.'],
  ['Why are costs listed below?', 'They are what the tasks would cost on a server.'],
];
const TOKEN_COSTS = [
  ['Rendered picture', 1],
  ['Rendered turntable', 2],
  ['Generative study', 11],
  ['Static stress study', 0],
  ['Thermal study', 3],
  ['Nonlinear study', 6],
];

/**
 * How many controls of a twoColumns row go into the left column. The split goes by position alone,
 * so a row added to or taken from the first ones needs a new number here, or a control slips into
 * the other column.
 */
const MISC_TICKS = 14;

/** Controls that keep nothing and do nothing yet. */
const idle = (...controls: unknown[]) => html`<div class="idle some">${controls}</div>`;
const button = (caption: string) => html`<button class="btn">${caption}</button>`;
const link = (caption: string) => html`<button class="link">${caption}</button>`;
/**
 * The title is the only text of such a button, since the icon has no caption.
 */
const glyph = (id: string, title: string) =>
  html`<button class="ibtn" title=${title}>${micon(id, 14)}</button>`;

const WORKSPACES = ['All workspaces', 'Design', 'Simulation'].map(name => [name, name]);

/**
 * The Record type makes the compiler ask for a template for each CustomName. Templates are called
 * anew on each draw and must keep no state of their own.
 */
export const CUSTOM: Record<
  CustomName,
  (controls: unknown[], reset: (keys: string[]) => void) => TemplateResult
> = {
  themeColours: () => html`
    ${table(
      ['', 'Board', 'Grid Dots', 'Grid Lines', 'Canvas', 'Dimmed', 'Indicator'],
      Object.entries(BOARD_COLOURS).map(([name, colours]) => [name, ...colours.map(swatch)]),
    )}
    ${idle(button('Reset to default colors'), link('Preview'))}`,
  // Takes no controls, only the reset function. Resetting these keys also makes the page anew, so
  // controls on it show the defaults at once.
  resetHighlight: (_, reset) => html`
    <button class="btn" @click=${() => reset(['el.highlight', 'el.highContrast', 'el.hue'])}>Reset</button>`,
  unfinishedFill: () =>
    html`<p class="one">Fill style of unfinished routes ${swatch('var(--warn-mark)')}</p>`,
  errorFill: () => html`
    <p class="one">Fill style of error polygons
      ${swatch('repeating-linear-gradient(45deg, var(--error-mark) 0 2px, transparent 2px 5px)')}</p>`,
  twoColumns: controls => html`
    <div class="columns"><div>${controls.slice(0, MISC_TICKS)}</div><div>${controls.slice(MISC_TICKS)}</div></div>`,
  // Only the first drill passes true as the last argument of row.
  drillLegend: controls => html`
    <div class="columns">
      <div><h4>Symbol Assignments</h4>${table(
        ['#', 'Symbol', 'mm', 'mil'],
        DRILLS.map((drill, i) => row(drill, '', !i)),
      )}${idle(glyph('plus', 'Add'), glyph('minus', 'Remove'), glyph('undo', 'Undo'))}</div>
      <div><h4>Symbol Appearance</h4>${controls}</div>
    </div>`,
  tokens: controls => html`
    ${TOKEN_QUESTIONS.map(([question, answer]) => html`<h4>${question}</h4><p class="dim">${answer}</p>`)}
    ${idle(link('Learn More.'))}
    <h4>Accounts</h4>
    ${table(['Account', 'Tokens', 'Kind'], [['Local (this PC)', 'Unlimited', 'Local']])}
    ${idle(link('Buy Tokens'))}
    ${controls}
    <h4>Costs</h4>
    ${table(['Task', 'Tokens'], TOKEN_COSTS)}`,
  // The statement is fixed text. The controls of the row follow it in the note box.
  dataCollection: controls => html`
    <div class="statement dim">
      <p>Kelderon runs entirely on your PC. It sends no usage data, no design data and no crash reports, unless you
        share a log file yourself.</p>
      <p>Its automation link listens only on the loopback address, so no other computer can reach it.</p>
      <p>It goes online only to check for updates, and to open a parts catalogue when you ask for one.</p>
      ${idle(link('activity log'), link('privacy notes'))}
    </div>
    <div class="note">${controls}</div>`,
  previewFeatures: controls => html`
    ${idle(
      choice({ label: 'Workspace' }, WORKSPACES),
      glyph('design', 'Design'),
      glyph('simulation', 'Simulation'),
      glyph('check', 'Switched on'),
      html`<label class="well grow">${micon('search', 14)}<input placeholder="Search" spellcheck="false"></label>`,
      link('Reset filters'),
    )}
    <div class="features">${controls}</div>`,
};
