// The rows of the controller tree, and its folders, which stay closed from one start to the next.
import { html, nothing, type TemplateResult } from 'lit-html';
import { drawBrowser } from '../../../app/document/hooks';
import { isRecord } from '../../../base/checks';
import { icon, micon } from '../../../ui/icon';
import { type MenuItem, openMenu } from '../../../ui/menu';

/**
 * One row of the tree as drawRow and drawRows read it. A folder's `click` is bound both to its
 * small arrow button and to the row itself, so either of them opens or closes it.
 */
export interface TreeRow {
  label: string;
  icon: string;
  /**
   * Missing and empty both mean no note and no tooltip; the number 0 is a real note and does show.
   */
  note?: string | number;
  /** A red word behind the note. */
  alarm?: string;
  /**
   * Also becomes a CSS class. A problem row has no icon, and an adder takes its icon from `micon`
   * instead of `icon`.
   */
  look?: 'root' | 'adder' | 'problem';
  selected?: boolean;
  /** A folder's key; a row without one always shows its `rows`. */
  key?: string;
  /**
   * A function, so that the rows inside a closed folder are not built at all.
   */
  rows?: () => TreeRow[];
  click?: (event: MouseEvent) => void;
  edit?: () => void;
  menu?: MenuItem[];
}

const FOLD_KEY = 'kn.ct.fold';

/**
 * Nothing stored yet, broken JSON and a storage that throws lead to the same result: no folder is
 * closed.
 */
function storedFolds(): Record<string, unknown> {
  try {
    const stored = JSON.parse(localStorage.getItem(FOLD_KEY) ?? '{}');
    return isRecord(stored) ? stored : {};
  } catch {
    return {};
  }
}

/**
 * A key that is present means closed, so a folder seen for the first time is open. fold changes
 * this object in place and drawing reads it directly.
 */
const ctFold = storedFolds();

function fold(key: string): void {
  if (ctFold[key]) delete ctFold[key];
  else ctFold[key] = 1;
  try {
    localStorage.setItem(FOLD_KEY, JSON.stringify(ctFold));
  } catch {
    // The folder then stays closed in this window only.
  }
  // Outside the try, so the tree is redrawn even when storing failed.
  drawBrowser();
}

export const folder = (
  key: string,
  label: string,
  note: TreeRow['note'],
  rows: () => TreeRow[],
): TreeRow => ({
  ...{ key, label, note, rows },
  icon: 'folder',
  click: () => fold(key),
});

export const adder = (label: string, click: TreeRow['click']): TreeRow => ({
  label,
  icon: 'plus',
  look: 'adder',
  click,
});

export const menuAdder = (label: string, items: MenuItem[]): TreeRow =>
  adder(label, ({ currentTarget }) => {
    const { left, bottom } = (currentTarget as Element).getBoundingClientRect();
    openMenu(items, left, bottom + 2);
  });

function drawRow(row: TreeRow, depth: number): TemplateResult {
  const { key, look, note = '', click, edit, menu } = row;
  // The browser's own menu is suppressed even on a row that has no menu.
  const onMenu = (event: MouseEvent) => {
    event.preventDefault();
    if (menu) openMenu(menu, event.clientX, event.clientY);
  };
  return html`
    <div class="trow ${look ?? ''}" style="--d:${depth}">
      ${key ? html`<button class="twist" aria-expanded=${!ctFold[key]} @click=${click}>${micon('down', 10)}</button>` : html`<i class="twist"></i>`}
      <div class="pill" title=${note === '' ? nothing : `${row.label}: ${note}`} aria-selected=${row.selected ? 'true' : nothing}
        @click=${click} @dblclick=${edit} @contextmenu=${onMenu}>
        ${look === 'problem' ? nothing : html`<i>${look === 'adder' ? micon(row.icon, 14) : icon(row.icon)}</i>`}
        <span>${row.label}</span><small class="faint">${note}</small>${row.alarm ? html`<b>${row.alarm}</b>` : nothing}
      </div>
    </div>`;
}

/**
 * Gives a flat list: nesting shows only in `depth`, which a row's children get one higher. Closing
 * a folder leaves out everything below it, but folders inside keep their own state for when it
 * opens again.
 */
export const drawRows = (rows: TreeRow[], depth = 0): TemplateResult[] =>
  rows.flatMap(row => [
    drawRow(row, depth),
    ...(row.rows && !(row.key && ctFold[row.key]) ? drawRows(row.rows(), depth + 1) : []),
  ]);
