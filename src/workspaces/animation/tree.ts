// The model browser while storyboards are made: storyboards, their actions, and the bodies.
import type { Row } from '../../app/browser';
import { chooseBody } from '../../app/browser/choose';
import { folder } from '../../app/browser/row';
import { drawBrowser } from '../../app/document/hooks';
import { bodyName } from '../../app/document/names';
import { selectedBodies } from '../../app/selection/bodies';
import { item } from '../../app/shell/menu-items';
import { A } from '../../app/state';
import type { Storyboard, StoryboardAction } from '../../engine/storyboard/types';
import { editAction } from './dialogs';
import { animSeek } from './player';
import { deleteAction, selectStoryboard } from './storyboards';

const [ROOT, BOARD, ACTIONS, BODIES] = ['anim', 'anim:board', 'anim:actions', 'anim:bodies'];
export const OPEN_ROWS = [ROOT, BOARD, ACTIONS, BODIES];

export function bodyLabel(key: string): string {
  const body = A.result.bodies.find(one => one.key === key);
  if (!body?.comp) return body ? bodyName(body) : key;
  return `${A.result.comps.list.find(({ id }) => id === body.comp)?.name ?? 'Component'}:${bodyName(body)}`;
}

export const nameOf = ({ name, kind }: StoryboardAction): string => name || kind;
export const timesOf = ({ start, end }: StoryboardAction): string =>
  `${start.toFixed(1)}–${end.toFixed(1)} s`;

const actionRow = (action: StoryboardAction): Row => ({
  label: `${nameOf(action)}  ${timesOf(action)}`,
  icon: action.kind === 'visibility' ? (action.visible ? 'show' : 'hide') : `anim_${action.kind}`,
  click: () => animSeek(action.end),
  edit: () => editAction(action),
  menu: () => [item('Delete', () => deleteAction(action), 'delete')],
});

const boardRow = (board: Storyboard): Row => ({
  label: board.name,
  icon: 'anim_newboard',
  click: () => selectStoryboard(board),
  ...(board.id === A.anim.sel && {
    key: BOARD,
    selected: true,
    rows: () => [folder(ACTIONS, `Actions (${board.actions.length})`, () => board.actions.map(actionRow))],
  }),
});

function bodyRows(): Row[] {
  const selected = selectedBodies();
  return A.result.bodies.map(({ key }) => ({
    label: bodyLabel(key),
    icon: 'body',
    selected: selected.includes(key),
    click(event) {
      chooseBody(key, event);
      drawBrowser();
    },
  }));
}

export const storyboardRows = (): Row[] => [
  {
    key: ROOT,
    label: A.docName,
    icon: 'animation',
    root: true,
    rows: () => [...A.anim.storyboards.map(boardRow), folder(BODIES, 'Components', bodyRows)],
  },
];
