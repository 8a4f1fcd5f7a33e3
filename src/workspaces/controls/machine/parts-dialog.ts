// The window in which a machine is put together. It works on a copy, which OK puts in the machine's place.
import { html, nothing } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import type { NumberKind } from '../../../base/typed-number';
import { listInWords } from '../../../base/words';
import { type MachineSheet, nameProblem, namesOf, sheetsUsing, typedName } from '../../../engine/controls';
import {
  fieldsOf,
  isOperator,
  type MachinePart,
  newPart,
  PARTS2,
  type PartType,
  slotsOf,
  type TagDirection,
} from '../../../engine/machine';
import { choice, field, form, textBox, tick, ticked, typed } from '../../../ui/form';
import { numberField, numberIn } from '../../../ui/number-field';
import { toast } from '../../../ui/messages';
import { ui } from '../core';
import { refuse, tagBox, tagSuggestions } from '../logic/parts';

const DIRECTIONS: Record<TagDirection, string> = {
  out: 'program drives it',
  in: 'machine reports it',
  nout: 'number the program sets',
  num: 'number it reports',
};
const COLOURS = Object.entries({ G: 'Green', R: 'Red', A: 'Amber', B: 'Blue', W: 'White' });
const KINDS = Object.entries(PARTS2).map(([type, { name }]): [string, string] => [type, name]);

const tagsOf = ({ parts }: MachineSheet) => new Set(parts.flatMap(slotsOf).map(({ name }) => name));
const idOf = (part: MachinePart, name: string) => `mc-${part.id}-${name}`;
const hasColour = (part: MachinePart) => part.type === 'pb' || part.type === 'lamp';

function block(part: MachinePart, remove: () => void) {
  const { name, tags, num } = PARTS2[part.type];
  const value = (key: string) => String(fieldsOf(part)[key] ?? '');
  const slot = ([key, label, direction]: (typeof tags)[number]) =>
    html`<label class="field"><span>${label} <i class="faint">${DIRECTIONS[direction]}</i></span>${tagBox(idOf(part, key), value(key))}</label>`;
  const operator = () => [
    field('Text', textBox(idOf(part, 'text'), value('text'))),
    field('On until operated (wired normally closed, like an e-stop)', tick(idOf(part, 'inv'), part.inv)),
  ];
  return html`
    <section>
      <h4><b>${name}</b><button class="btn" title="Remove this part" @click=${remove}>Remove</button></h4>
      ${isOperator(part) ? operator() : nothing}
      ${hasColour(part) ? field('Colour', choice(idOf(part, 'color'), COLOURS, value('color'))) : nothing}
      ${tags.map(slot)}
      ${num.map(([key, label]) =>
        field(label, numberField(idOf(part, key), Number(fieldsOf(part)[key] ?? 0), kindOf(key, label))),
      )}
    </section>`;
}

/** Positions are in millimetres, and may be on either side; other units stand in the label. */
function kindOf(key: string, label: string): NumberKind {
  if (['x', 'y', 'z'].includes(key)) return { unit: 'mm', fixed: true };
  const unit = /seconds/i.test(label) ? 's' : /\((mm\/s²|mm\/s|mm|%)/.exec(label)?.[1];
  return { unit, fixed: true, least: 0 };
}

/** As it is typed. The part itself waits for an OK that is not refused, or the window would take it for what it came with. */
function read(given: MachinePart): MachinePart {
  const part = structuredClone(given);
  const [{ tags, num }, fields] = [PARTS2[part.type], fieldsOf(part)];
  for (const [key] of tags) fields[key] = typedName(typed(idOf(part, key)));
  for (const [key] of num) fields[key] = numberIn(idOf(part, key));
  if (hasColour(part)) part.color = typed(idOf(part, 'color'));
  if (isOperator(part))
    Object.assign(part, { text: typed(idOf(part, 'text')), inv: ticked(idOf(part, 'inv')) });
  return part;
}

export function editParts(sheet: MachineSheet): void {
  const parts = structuredClone(sheet.parts);
  const suggestions = tagSuggestions(ui.proj);
  const add = () => {
    parts.push(newPart(typed('mc-kind') as PartType));
    draw();
    document.querySelector('.mcparts .list > :last-child')?.scrollIntoView({ block: 'end' });
  };
  const remove = (part: MachinePart) => {
    parts.splice(parts.indexOf(part), 1);
    draw();
  };
  const ok = () => {
    const made = parts.map(read);
    const problem = made
      .flatMap(slotsOf)
      .map(({ name }) => nameProblem(name))
      .find(Boolean);
    if (problem) return refuse(problem);
    ui.snap();
    const [before, names] = [tagsOf(sheet), namesOf(ui.proj)];
    Object.assign(sheet, { parts: made, task: typed('mc-task') });
    ui.refresh();
    const now = tagsOf(sheet);
    for (const tag of before) {
      if (now.has(tag)) continue;
      const places = sheetsUsing(ui.proj, names.baseOf(tag), names);
      if (places.length)
        toast(
          `${tag} is still used in ${listInWords(places)}, and no part of the machine has that name now`,
          'err',
        );
    }
  };
  // A block keeps its elements through Add and Remove, and with them what was typed.
  const blocks = () =>
    repeat(
      parts,
      part => part.id,
      part => block(part, () => remove(part)),
    );
  const draw = () =>
    form(
      'MACHINE PARTS & TAGS',
      html`
        <div class="adder">
          ${field('Add a part', choice('mc-kind', KINDS))}<button class="btn" @click=${add}>Add</button>
        </div>
        ${field('The job (shown above the picture)', html`<textarea id="mc-task" rows="3" .value=${sheet.task}></textarea>`)}
        <div class="list scroll">
          ${parts.length ? blocks() : html`<p class="faint">No parts yet. Pick one above and press Add.</p>`}
        </div>
        <p class="dim">
          A tag is the name your program uses. Positions are in millimetres: X runs along a conveyor, Z across it.
          Put a feeder, photo-eyes and pushers on the conveyor they belong to.
        </p>
        ${suggestions}`,
      ok,
      'OK',
      { style: 'logic mcparts' },
    );
  draw();
}
