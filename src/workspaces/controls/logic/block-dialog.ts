// The window of one block of a diagram: its tag or value, and its inputs.
import { html } from 'lit-html';
import { readNumber } from '../../../base/typed-number';
import { nameProblem } from '../../../engine/controls';
import {
  applySettings,
  blockType,
  constProblem,
  feedsOf,
  insOf,
  kindIn,
  namesTag,
  pinNumber,
} from '../../../engine/fbd';
import { choice, field, form, tick, ticked, typed } from '../../../ui/form';
import { checkedField, numberIn } from '../../../ui/number-field';
import type { LogicHost } from './host';
import { refuse, tagBox, tagSuggestions } from './parts';

/**
 * Does nothing when no block is selected. The controls get ids by pin index (`fb-0`, `fb-1`), and
 * the OK handler finds them again by the same ids, so `bits` and `presets` decide both what is
 * drawn and what is read back.
 */
export function fbEditBlock(ui: LogicHost): void {
  const [block, { sheet }] = [ui.fbd.selected(), ui.fbd];
  if (!block) return;
  const { name, group, help, multi } = blockType(block);
  const [pins, feedOf] = [insOf(block), feedsOf(sheet)];
  // Indexes are kept instead of pin names, because `neg` and `def` go by index and a pin's name
  // can be empty. With pin 0 a bit, pin 1 a wired number and pin 2 an unwired number, `bits` is
  // [0] and `presets` is [2]; pin 1 only says "wired".
  const bits = [...pins.keys()].filter(i => kindIn(block, i) !== 'n');
  const presets = [...pins.keys()].filter(i => kindIn(block, i) === 'n' && !feedOf(block, i));
  const control = (i: number) => {
    if (bits.includes(i))
      return html`<span class="turned">${tick(`fb-${i}`, block.neg?.includes(i))} turned over (NOT)</span>`;
    if (!presets.includes(i)) return html`<span class="dim">wired</span>`;
    // Blank text passes the check: the pin then has no preset number.
    return checkedField(
      { id: `fb-${i}`, example: 'value when nothing is wired' },
      String(block.def?.[i] ?? ''),
      text => (text.trim() ? readNumber(text, pinNumber(block, i)).problem : undefined),
    );
  };
  const rows = [
    html`<p class="dim block-help">${help}</p>`,
    namesTag(block) ? field('Tag', [tagBox('fb-tag', block.tag ?? ''), tagSuggestions(ui.proj)]) : '',
    block.type === 'const'
      ? field('Value (a number, TRUE or FALSE)', checkedField('fb-value', block.value ?? '', constProblem))
      : '',
    multi
      ? field(
          'Number of inputs',
          choice(
            'fb-n',
            [...'2345678'].map(n => [n, n]),
            String(pins.length),
          ),
        )
      : '',
    ...pins.map((pin, i) => field(pin || (pins.length > 1 ? `Input ${i + 1}` : 'Input'), control(i))),
  ];
  form(name.toUpperCase() + (group === 'io' ? '' : ' BLOCK'), rows, () => {
    // The tag is checked before the undo step is taken, so a refused name leaves neither a change
    // nor a step. For a block without a tag `problem` is false.
    const problem = namesTag(block) && nameProblem(typed('fb-tag'));
    if (problem) return refuse(problem);
    ui.snap();
    // Settings the block does not have go in as undefined, as their fields were not drawn and
    // cannot be read.
    applySettings(sheet, block, {
      tag: namesTag(block) ? typed('fb-tag') : undefined,
      value: block.type === 'const' ? typed('fb-value') : undefined,
      n: multi ? numberIn('fb-n') : undefined,
      neg: bits.filter(i => ticked(`fb-${i}`)),
      def: new Map(presets.map(i => [i, typed(`fb-${i}`)])),
    });
    ui.refresh();
  });
}
