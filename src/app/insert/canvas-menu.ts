// What a right-click on a canvas in the tree offers.
import { clamp, roundTo } from '../../base/numbers';
import type { MenuItem } from '../../ui/menu';
import { ask } from '../../ui/messages';
import { evalNum } from '../commands/dialog/numbers';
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
  const askNumber = async (label: string, now: number) => evalNum((await ask(label, now)) || 'NaN');

  async function resize() {
    const w = Math.abs(await askNumber('Width (mm)', roundTo(canvas.w, 3)));
    if (w > 0 && Number.isFinite(w)) set({ w, h: (canvas.h * w) / canvas.w });
  }
  async function fade() {
    const percent = await askNumber('Opacity %', Math.round(100 * (canvas.opacity ?? 1)));
    if (!Number.isNaN(percent)) set({ opacity: clamp(percent / 100, 0, 1) });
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
