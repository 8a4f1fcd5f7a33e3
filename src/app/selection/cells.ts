// The list of cells in the dialog of Boundary Fill.
import { html, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { boundaryCells, type CellTool } from '../../engine/kernel';
import { renderDialog } from '../commands/dialog/dialog';
import { modelBefore, valuesBefore } from '../commands/kit/before';
import type { Command } from '../commands/types';
import './selection.css';
import type { SelectionItem } from './types';

export interface CellValues {
  tools: SelectionItem[];
  tplanes: SelectionItem[];
  /** Numbers from 0 of the chosen cells. */
  cells: number[];
}

/** The tools as the record holds them. */
export const cellTools = ({ tools, tplanes }: CellValues): CellTool[] =>
  [...tools, ...tplanes].flatMap((item): CellTool[] => {
    if (item.kind === 'body') return [{ body: item.body }];
    if (item.kind === 'plane') return [{ plane: item.id }];
    return item.kind === 'face' ? [{ p: item.point, n: item.normal }] : [];
  });

/** The volume of each cell, or why there are none. */
type Found = number[] | string;
const known = new WeakMap<object, { key: string; found: Found }>();

/** Worked out once for each set of tools, in the model as the feature meets it. */
function cellsOf(cmd: Pick<Command<CellValues>, 'values' | 'editId' | 'newId'>): Found {
  const tools = cellTools(valuesBefore(cmd) as CellValues);
  const key = JSON.stringify(tools);
  if (known.get(cmd)?.key !== key)
    known.set(cmd, { key, found: cmd.values.tools.length ? findCells(tools, cmd.editId) : [] });
  return known.get(cmd)!.found;
}

function findCells(tools: CellTool[], editId: string | null): Found {
  try {
    const { bodies, planes } = modelBefore({ editId });
    return boundaryCells(bodies, tools, planes).map(cell => cell.volume);
  } catch (error) {
    return error instanceof Error ? error.message : 'The cells of these tools could not be worked out.';
  }
}

export function cellList(
  cmd: Pick<Command<CellValues>, 'values' | 'editId' | 'newId' | 'update'>,
): TemplateResult {
  const { values } = cmd;
  const found = cellsOf(cmd);
  if (typeof found === 'string' || !found.length) {
    const none = values.tools.length
      ? 'These tools do not enclose any region.'
      : 'Pick the tool bodies to see the cells.';
    return html`<div class="message info">${typeof found === 'string' ? found : none}</div>`;
  }
  const choose = (takes: (cell: number) => boolean) => () => {
    values.cells = [...found.keys()].filter(takes);
    renderDialog();
    cmd.update();
  };
  const row = (volume: number, cell: number) => html`
    <label class="check">
      <input type="checkbox" .checked=${live(values.cells.includes(cell))}
        @change=${choose(one => values.cells.includes(one) !== (one === cell))}>
      <span class="grow">Cell ${cell + 1}</span>${Math.round(volume)} mm³
    </label>`;
  return html`
    <div class="field" data-key="cells">
      <span>Cells</span>
      <div>
        <div class="picked scroll ticks">${found.map(row)}</div>
        <button class="link" @click=${choose(() => true)}>All</button>
        <button class="link" @click=${choose(() => false)}>None</button>
      </div>
    </div>`;
}
