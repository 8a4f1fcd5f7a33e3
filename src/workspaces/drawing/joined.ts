// Bodies that were modelled after a view was placed beside hidden ones. It leaves them out until they are taken in.
import { partName } from '../../app/document/names';
import { A } from '../../app/state';
import type { Row } from '../../app/browser';
import { item } from '../../app/shell/menu-items';
import type { DrawingView } from '../../engine/drawing/types';
import type { MenuItem } from '../../ui/menu';
import { ui } from './session';

const nameOf = (key: string) => {
  const body = A.result.bodies.find(one => one.key === key);
  return body ? partName(body) : key;
};

const takeIn = (view: DrawingView, key: string) => ui.edit(() => view.shown?.push(key));

/** Of a base view; the views made of it show the same. */
export const joinedItems = (view: DrawingView): MenuItem[] =>
  ui.engine.joinedSince(view).map(key => item(`Take In ${nameOf(key)}`, () => takeIn(view, key), 'body'));

export const joinedRows = (view: DrawingView): Row[] =>
  ui.engine.joinedSince(view).map(key => ({
    label: nameOf(key),
    icon: 'body',
    dimmed: true,
    note: 'new, not in this view',
    tip: 'It was modelled after the view was placed. Right-click to take it in.',
    menu: () => [item('Take In', () => takeIn(view, key), 'body')],
  }));

/** Empty while the views have all that is there, but for what was hidden when they were placed. */
export function joinedWords(): string {
  const names = [...new Set(ui.d.views.flatMap(view => ui.engine.joinedSince(view)))].map(nameOf);
  if (!names.length) return '';
  const [are, them] = names.length > 1 ? ['are', 'them'] : ['is', 'it'];
  return `${names.join(', ')} ${are} new and not in the views that were placed before: right-click a view to take ${them} in`;
}
