// What a right-click on a canvas in the tree offers.
import { askNumber } from '../../ui/form';
import type { MenuItem } from '../../ui/menu';
import { ask } from '../../ui/messages';
import { displayCanvases } from '../display/canvases';
import { changeTree } from '../document/title';
import { groups, item } from '../shell/menu-items';
import { A } from '../state';
import type { CanvasRecord } from './canvas-record';

export function canvasMenu(canvas: CanvasRecord): MenuItem[] {
  const change = (edit: () => unknown) => {
    changeTree(edit);
    displayCanvases();
  };
  const set = (fields: Partial<CanvasRecord>) => change(() => Object.assign(canvas, fields));

  async function resize() {
    const w = await askNumber('Width (mm)', canvas.w, { unit: 'mm', fixed: true, above: 0 });
    if (w !== null) set({ w, h: (canvas.h * w) / canvas.w });
  }
  async function fade() {
    const now = Math.round(100 * (canvas.opacity ?? 1));
    const percent = await askNumber('Opacity %', now, { unit: '%', least: 0, most: 100 });
    if (percent !== null) set({ opacity: percent / 100 });
  }
  async function rename() {
    const name = await ask('Name', canvas.name);
    if (name) set({ name });
  }
  const remove = () => change(() => (A.canvases = A.canvases.filter(other => other !== canvas)));

  return groups(
    [
      item('Edit Canvas', resize, 'canvas'),
      item('Opacity', fade),
      { label: 'Display Through', check: !!canvas.through, run: () => set({ through: !canvas.through }) },
    ],
    [item('Delete', remove, 'delete'), item('Rename', rename)],
  );
}
