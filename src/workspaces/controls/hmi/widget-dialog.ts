// The window of one widget: the rows that its kind asks for, and its size.
import { html } from 'lit-html';
import { nameProblem, readValue, sheetsOf } from '../../../engine/controls';
import {
  applyWidgetSettings,
  bearsTag,
  type Hmi,
  mayBeBlank,
  settingKind,
  WIDGETS,
  type WidgetField,
  type WidgetType,
} from '../../../engine/controls/screens';
import { choice, field, form, textBox, typed } from '../../../ui/form';
import { checkedField, numberField } from '../../../ui/number-field';
import { ui } from '../core';
import { codeBox, refuse, tagBox, tagSuggestions } from '../logic/parts';

/**
 * The colour is bound to the input's value property, which is what typed reads back through the
 * id.
 */
export const colourBox = (id: string, colour: string) =>
  html`<input type="color" class="hmcolor" id=${id} .value=${colour}>`;

/**
 * The stored target is matched against sheet ids, but the list offers sheet names, so what is read
 * back from this box is a name. A target that no other screen has as its id is passed on as it
 * stands.
 */
function screenChoice(id: string, target: string) {
  // The open screen is left out, so a widget cannot be pointed at the screen it sits on from here.
  const others = sheetsOf(ui.proj, 'hmi').filter(sheet => sheet !== ui.sheet);
  if (!others.length) return choice(id, [['', '(make another screen first)']]);
  const chosen = others.find(sheet => sheet.id === target)?.name ?? target;
  return choice(
    id,
    others.map(({ name }) => [name, name]),
    chosen,
  );
}

/**
 * Picks the input by the editor named in the field's row. The id "hm-" plus the key is the
 * contract with hmEditWidget, which reads every value back through it; the key "tag" becomes
 * "hm-tag".
 */
function control(type: WidgetType, [key, , editor, options = []]: WidgetField, value: string) {
  const id = `hm-${key}`;
  if (editor === 'select') return choice(id, options, value);
  if (editor === 'screen') return screenChoice(id, value);
  if (editor === 'color') return colourBox(id, value || '#2f8be0');
  if (editor === 'lines') return codeBox(id, value, 5);
  // A blank number passes only where the widget type allows it for that key; otherwise readValue
  // decides and its problem is shown.
  if (editor === 'num')
    return checkedField(id, value, text =>
      !text.trim() && mayBeBlank(type, key) ? undefined : readValue(text, settingKind(key)).problem,
    );
  return editor === 'tag' || editor === 'tags' ? tagBox(id, value) : textBox(id, value);
}

function advice(type: WidgetType): string {
  if (type === 'alarms') return 'Each alarm shows while its tag is on.';
  if (type === 'trend') return 'Charts the last seconds of each tag while the simulator runs.';
  return bearsTag(type)
    ? 'Type a tag the ladder already uses, or a new name: the ladder can then use that tag in a contact or a compare.'
    : '';
}

/**
 * Builds the rows from the WIDGETS entry of the selected widget and does nothing without a
 * selection. The sheet is taken when the window opens, so the limits and the later changes belong
 * to the same screen.
 */
export function hmEditWidget(hmi: Hmi): void {
  const [widget, { sheet }] = [hmi.selected(), hmi];
  if (!widget) return;
  const { name, f: fields } = WIDGETS[widget.type];
  // The limit is set after the general rules are spread, so it wins over theirs: on a screen 800
  // wide, the width can be at most 800.
  const side = (key: 'w' | 'h', now: number) =>
    numberField(`hm-${key}`, now, { ...settingKind(key), most: sheet[key] });
  const rows = html`
    <div class="hmrows logic">
      ${fields.map(row => field(row[1], control(widget.type, row, String(widget[row[0]] ?? ''))))}
      ${field('Width × height', html`<span class="pair">${side('w', widget.w)} × ${side('h', widget.h)}</span>`)}
      ${tagSuggestions(ui.proj)}
      <p class="dim">${advice(widget.type)}</p>
    </div>`;
  form(name.toUpperCase(), rows, () => {
    // Collects the names from the tag fields and stops at the first bad one. A list is split at
    // its commas, so "A,B" is checked as two names, and an empty list still gives one empty name
    // to check.
    const problem = fields
      .flatMap(([key, , editor]) =>
        editor === 'tag' ? [typed(`hm-${key}`)] : editor === 'tags' ? typed(`hm-${key}`).split(',') : [],
      )
      .map(nameProblem)
      .find(Boolean);
    // The refusal comes before the snapshot, so rejected input leaves neither a changed widget nor
    // an undo step.
    if (problem) return refuse(problem);
    ui.snap();
    applyWidgetSettings(sheet, widget, key => typed(`hm-${key}`));
    ui.refresh();
  });
  // Waits until the window is in the page, then selects the text of its first textarea; a window
  // without one is left alone.
  setTimeout(() => document.querySelector<HTMLTextAreaElement>('.hmrows textarea')?.select(), 30);
}
