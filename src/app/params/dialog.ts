// The window PARAMETERS: the user's own values, and the numbers of the features.
import { html, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { showLength, showNumber } from '../../base/units';
import { micon } from '../../ui/icon';
import { closeModal, modal, toast } from '../../ui/messages';
import { addCommands } from '../commands/table';
import { markChanged } from '../document/title';
import type { UserParameter } from '../document/types';
import { A } from '../state';
import {
  addParameter,
  deleteParameter,
  type ModelParameter,
  paramRows,
  renameParameter,
  setExpression,
  setModelParameter,
} from './edit';
import './params.css';
import { evalExpr2 } from './propagate';

function showParameters(): void {
  const own = Object.entries(A.params);
  const stars = own.filter(([, param]) => param.fav);
  const model = paramRows();
  const plus = html`<button class="ibtn" title="Add user parameter" @click=${add}>${micon('plus', 12)}</button>`;
  modal(
    'PARAMETERS',
    html`<div class="mbody scroll params">
        <table class="table">
          <thead><tr><th></th><th>Name</th><th>Unit</th><th>Expression</th><th class="num">Value</th><th>Comments</th><th></th></tr></thead>
          ${section('Favorites', stars.map(userRow))}
          ${section('User Parameters', own.map(userRow), NO_PARAMETERS, plus)}
          ${section('Model Parameters', model.map(modelRow), 'No features yet.')}
        </table>
      </div>
      <footer class="mfoot"><button class="btn primary" @click=${closeModal}>OK</button></footer>`,
  );
}

const NO_PARAMETERS =
  'No user parameters yet — press + to add one, then use its name in any dialog (e.g. width/2).';

const section = (title: string, rows: TemplateResult[], empty = '', button: unknown = '') => html`
  <tbody>
    <tr class="head"><th colspan="7"><div>${micon('down', 10)}${title}${button}</div></th></tr>
    ${rows.length || !empty ? rows : html`<tr><td colspan="7" class="dim">${empty}</td></tr>`}
  </tbody>`;

/** A change, and the window drawn with what came of it. */
const then = (act: () => void) => () => {
  act();
  showParameters();
};

/** The name of a new parameter is what gets typed next. */
function add(): void {
  addParameter();
  showParameters();
  const rows = document.querySelectorAll<HTMLInputElement>('#modal input[aria-label=Name]');
  rows[rows.length - 1].select();
}

const cell = (text: string, name: string, commit: (text: string) => void) => html`
  <td><label class="well"><input aria-label=${name} spellcheck="false" autocomplete="off" .value=${live(text)}
    @keydown=${leaveOnEnter} @change=${(event: Event) => commit((event.target as HTMLInputElement).value)}></label></td>`;

/** Enter takes the value over; it does not close the window. */
function leaveOnEnter(event: KeyboardEvent): void {
  if (event.key !== 'Enter') return;
  event.stopPropagation();
  (event.target as HTMLElement).blur();
}

const shown = (value: number): string => (Number.isFinite(value) ? showNumber(value, 3) : 'NaN');

const userRow = ([name, param]: [string, UserParameter]): TemplateResult => html`
  <tr>
    <td><button class="ibtn" title="Favorite" aria-pressed=${!!param.fav} @click=${then(() => {
      param.fav = !param.fav;
    })}>${param.fav ? '★' : '☆'}</button></td>
    ${cell(name, 'Name', text => then(() => renameParameter(name, text))())}
    <td class="dim">${param.unit ?? 'mm'}</td>
    ${cell(param.expr, 'Expression', text => then(() => setExpression(name, text))())}
    <td class="num">${shown(evalExpr2(param.expr))}</td>
    ${cell(param.comment ?? '', 'Comments', text => {
      param.comment = text;
      markChanged();
    })}
    <td><button class="ibtn" title="Delete" @click=${then(() => deleteParameter(name))}>×</button></td>
  </tr>`;

function modelRow(row: ModelParameter): TemplateResult {
  const { feature, field, unit } = row;
  const length = unit === 'mm';
  const value = length ? showLength(feature[field], A.units, 3) : shown(feature[field]);
  const commit = (text: string) => {
    if (!setModelParameter(row, text)) toast('Bad expression', 'err');
    showParameters();
  };
  return html`
    <tr>
      <td class="faint">☆</td>
      <td>${feature.name || feature.type} › ${field}</td>
      <td class="dim">${length ? A.units : unit}</td>
      ${cell(feature.exprs?.[field] ?? value, 'Expression', commit)}
      <td class="num">${value}</td>
      <td></td><td></td>
    </tr>`;
}

addCommands({ params: { name: 'Change Parameters', icon: 'params', run: showParameters } });
