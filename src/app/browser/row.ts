// One row of the tree: what it shows, and what a click on each of its parts does.
import { html, nothing } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { icon, micon } from '../../ui/icon';
import { type MenuItem, openMenu } from '../../ui/menu';
import { drawBrowser } from '../document/hooks';
import { A } from '../state';

export interface Row {
  label: string;
  icon: string;
  /** Under this key `A.expand` remembers that the row is open. */
  key?: string;
  /** Asked only while the row is open. */
  rows?: () => Row[];
  eye?: { hidden: boolean; flip: () => void };
  /** The dot behind the label that shows and sets what is active. */
  dot?: { title: string; on: boolean; set: () => void };
  /** A sign behind the label, seen under the pointer only. */
  hint?: string;
  /** A sign behind the label that is always seen, and what it means. */
  status?: { sign: string; title: string };
  /** A square of this colour in place of the icon. */
  swatch?: string;
  /** Fainter words behind the label. */
  note?: string;
  /** The note is good or bad news. */
  tone?: 'ok' | 'warn';
  tip?: string;
  /** It stands for nothing in the design, but does something. */
  action?: boolean;
  root?: boolean;
  selected?: boolean;
  failed?: boolean;
  /** Switched off, and so greyed. */
  dimmed?: boolean;
  /** What a green dot behind the label says. */
  done?: string;
  click?: (event: MouseEvent) => void;
  edit?: () => void;
  /** Made when the row is right-clicked. */
  menu?: () => MenuItem[];
}

export const folder = (key: string, label: string, rows: () => Row[], more: Partial<Row> = {}): Row => ({
  key,
  label,
  icon: 'folder',
  rows,
  ...more,
});
/** A row that is left out while it would have nothing to show. */
export const some = (list: readonly unknown[], row: Row): Row[] => (list.length ? [row] : []);

interface Placed extends Row {
  depth: number;
  id: string;
  /** It keeps room for an eye, because a row beside or above it has one. */
  eyed: boolean;
}

/** The open rows in order. Two rows of one name are told apart by their place. */
function flatten(rows: Row[], depth = 0, within = '', eyed = false): Placed[] {
  eyed ||= rows.some(row => row.eye);
  return rows.flatMap((row, i) => {
    const id = `${within}/${row.key ?? i}`;
    const inner =
      row.rows && row.key && A.expand.has(row.key) ? flatten(row.rows(), depth + 1, id, eyed) : [];
    return [{ ...row, depth, id, eyed }, ...inner];
  });
}

export const treeRows = (rows: Row[]) => repeat(flatten(rows), row => row.id, draw);

const draw = (row: Placed) => html`
  <div class="trow" style=${`--d:${row.depth}`}>
    ${row.key ? caret(row.key) : html`<i class="twist"></i>`}
    <div class=${row.root ? 'pill root' : 'pill'} title=${row.tip ?? nothing}
      aria-selected=${row.selected ? 'true' : nothing} aria-invalid=${row.failed ? 'true' : nothing}
      @click=${(event: MouseEvent) => onPill(event) && row.click?.(event)}
      @dblclick=${(event: MouseEvent) => onPill(event) && row.edit?.()}
      @contextmenu=${(event: MouseEvent) => openRowMenu(event, row)}>
      ${row.eye ? eye(row.eye) : html`<i class=${row.eyed ? 'eye' : 'noeye'}></i>`}
      ${row.swatch ? html`<i class="ink" style=${`background:${row.swatch}`}></i>` : html`<i>${icon(row.icon)}</i>`}
      <span class=${row.dimmed ? 'faint' : row.action ? 'action' : nothing}>${row.label}</span>
      ${row.note ? html`<small class="faint" style=${row.tone ? `color:var(--${row.tone})` : nothing}>${row.note}</small>` : nothing}
      ${row.done ? html`<i title=${row.done} style="color:var(--ok-mark)">●</i>` : nothing}
      ${row.status ? html`<i class="status-sign" title=${row.status.title}>${row.status.sign}</i>` : nothing}
      ${row.dot ? dot(row.dot) : nothing}
      ${row.hint ? html`<i class="hint" title=${row.hint}>✎</i>` : nothing}
    </div>
  </div>`;

/** The eye and the dot answer for themselves. By now a redraw may have replaced the picture that was hit. */
const onPill = (event: Event): boolean =>
  !event.composedPath().some(element => element instanceof HTMLButtonElement);

function caret(key: string) {
  const open = A.expand.has(key);
  const flip = () => {
    if (!A.expand.delete(key)) A.expand.add(key);
    drawBrowser();
  };
  return html`<button class="twist" aria-expanded=${open} @click=${flip}>${micon('down', 10)}</button>`;
}

const eye = ({ hidden, flip }: NonNullable<Row['eye']>) => html`
  <button class="eye" aria-pressed=${!hidden} aria-label=${hidden ? 'Show' : 'Hide'}
    @click=${flip}>${micon(hidden ? 'eyeoff' : 'eye', 14)}</button>`;

const dot = ({ title, on, set }: NonNullable<Row['dot']>) => html`
  <button class="dot" title=${title} @click=${set}><i class="mark" aria-pressed=${on}></i></button>`;

function openRowMenu(event: MouseEvent, { menu }: Row): void {
  event.preventDefault();
  if (menu) openMenu(menu(), event.clientX, event.clientY);
}
