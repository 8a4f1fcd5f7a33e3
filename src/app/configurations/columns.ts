// What a new column can stand for, and the control in which a value of a column is chosen or typed.
import { html, nothing, type TemplateResult } from 'lit-html';
import { choice } from '../../ui/form';
import { toast } from '../../ui/messages';
import { bodyName } from '../document/names';
import { markChanged } from '../document/title';
import type { ConfigColumn } from '../document/types';
import { APPEARANCES } from '../looks/appearances';
import { A } from '../state';
import { featureIcon } from '../timeline/icons';
import { column, ensureTable, isOn, noteApplied, SWITCHES, valueNow } from './table';

type Kind = ConfigColumn['kind'];

interface Candidate {
  column: ConfigColumn;
  value: string;
  caption?: string;
  icon: string;
}

const bodies = (kind: 'appearance' | 'visible') => (): Candidate[] =>
  A.result.bodies.map(body => ({
    column: column(kind, body.key, bodyName(body)),
    value: valueNow[kind](body.key),
    icon: 'body',
  }));

/** For each kind: what there is to choose from, and what is said when there is nothing. */
export const CANDIDATES: Record<Kind, [list: () => Candidate[], none: string]> = {
  param: [
    () =>
      Object.entries(A.params).map(([name, { expr }]) => ({
        column: column('param', name, name),
        value: valueNow.param(name),
        caption: `${name} = ${expr}`,
        icon: 'params',
      })),
    'Add a user parameter first (Modify › Change Parameters)',
  ],
  suppress: [
    () =>
      A.features
        .filter(f => f.type !== 'sketch')
        .map(f => ({
          column: column('suppress', f.id, f.name || f.type),
          value: valueNow.suppress(f.id),
          icon: featureIcon(f),
        })),
    'No features to configure yet',
  ],
  appearance: [bodies('appearance'), 'No bodies yet'],
  visible: [bodies('visible'), 'No bodies yet'],
};

export function addColumn({ column, value }: Candidate) {
  const { items, rows } = ensureTable();
  if (items.some(({ key }) => key === column.key)) return toast(`${column.label} is already in the table`);
  items.push(column);
  for (const row of rows) row.values[column.key] = value;
  noteApplied(column.key, value);
  A.configOpen = true;
  markChanged();
}

// ---------- controls

type Commit = (text: string) => void;

/** Enter takes the text over and leaves the field; Escape leaves it as it was. */
export function textCell(label: string, text: string, commit: Commit, problem?: string): TemplateResult {
  const keys = (event: KeyboardEvent) => {
    const input = event.target as HTMLInputElement;
    const leaves = event.key === 'Enter' || event.key === 'Escape';
    if (leaves) event.stopPropagation();
    if (event.key === 'Escape') input.value = text;
    // A save holds what stands in the field.
    if (leaves || ((event.ctrlKey || event.metaKey) && event.key === 's')) input.blur();
  };
  const take = (event: Event) => {
    const input = event.target as HTMLInputElement;
    const typed = input.value;
    input.value = text; // stays so when the change is refused
    commit(typed);
  };
  return html`<label class="well"><input aria-label=${label} spellcheck="false" autocomplete="off"
      aria-invalid=${problem ? 'true' : nothing} .value=${text} @keydown=${keys} @change=${take}></label>
    ${problem ? html`<span class="unread">${problem}</span>` : nothing}`;
}

/** A value that is none of the options, such as an empty one, is shown as it is. */
export function choiceCell(
  label: string,
  options: [value: string, caption: string][],
  value: string,
  commit: Commit,
) {
  const all = options.some(([one]) => one === value) ? options : [[value, value] as const, ...options];
  return choice({ label }, all, value, commit);
}

export const asOptions = (words: readonly string[]) => words.map((word): [string, string] => [word, word]);

export function valueCell(
  of: ConfigColumn | undefined,
  text: string,
  commit: Commit,
  problem?: string,
): TemplateResult {
  const { kind = 'param', label = 'Value' } = of ?? {};
  if (kind === 'param') return textCell(label, text, commit, problem);
  if (kind === 'appearance') return choiceCell(label, asOptions(Object.keys(APPEARANCES)), text, commit);
  const words = kind === 'suppress' ? SWITCHES.suppress.toReversed() : SWITCHES.visible;
  return choiceCell(label, asOptions(words), text && SWITCHES[kind][isOn(kind, text) ? 0 : 1], commit);
}
