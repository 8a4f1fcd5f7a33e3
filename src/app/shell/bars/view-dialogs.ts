// The small windows behind the navigation bar: grid, steps of handles, height of the ground.
import { choice, field, form, textBox, tick, ticked, typed } from '../../../ui/form';
import { evalNum } from '../../commands/dialog/numbers';
import { A } from '../../state';
import { gridShown, showGrid } from './view-settings';

/** What cannot be read, and zero, count as `otherwise`. */
const number = (id: string, otherwise: number) => evalNum(typed(id)) || otherwise;

export function gridSettings(): void {
  const { viewer, sketcher } = A;
  const modes: [string, string][] = [
    ['adaptive', 'Adaptive'],
    ['fixed', 'Fixed'],
  ];
  const rows = [
    field('Grid', choice('gridmode', modes, A.gridMode)),
    field('Major grid spacing', textBox('gridmajor', viewer.gridMajor || 50, 'mm')),
    field('Minor subdivisions', textBox('gridminor', A.gridMinor || 5)),
    field('Layout Grid', tick('gridshown', gridShown())),
    ...(sketcher ? [field('Snap to Grid', tick('gridsnap', sketcher.snapGrid))] : []),
  ];
  form('GRID SETTINGS', rows, () => {
    A.gridMode = typed('gridmode') as 'adaptive' | 'fixed';
    A.gridMinor = Math.max(1, Number.parseInt(typed('gridminor'), 10) || 5);
    const major = Math.max(1, number('gridmajor', 50));
    if (sketcher) sketcher.snapGrid = ticked('gridsnap');
    viewer.gridFixed = A.gridMode === 'fixed';
    viewer.setGridSpacing(major, major / A.gridMinor);
    showGrid(ticked('gridshown'));
  });
}

export function setIncrements(): void {
  const rows = [
    field('Move distance', textBox('incdist', A.incDist || 1, 'mm')),
    field('Rotate angle', textBox('incang', A.incAng || 15, 'deg')),
  ];
  form('SET INCREMENTS', rows, () => {
    A.incDist = number('incdist', 1);
    A.incAng = number('incang', 15);
  });
}

export function groundPlaneOffset(): void {
  form('GROUND PLANE OFFSET', field('Offset', textBox('ground', A.groundOffset, 'mm')), () => {
    A.groundOffset = number('ground', 0);
    if (A.viewer.grid) A.viewer.grid.position.z = A.groundOffset;
    A.viewer.requestRender();
  });
}
