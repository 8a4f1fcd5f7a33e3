// The small windows behind the navigation bar: grid, steps of handles, height of the ground.
import { choice, field, form, tick, ticked, typed } from '../../../ui/form';
import { numberField, numberIn } from '../../../ui/number-field';
import { A } from '../../state';
import { gridShown, showGrid } from './view-settings';

const SPACING = { unit: 'mm', fixed: true, least: 1, zero: 50 };
const SUBDIVISIONS = { whole: true, least: 1, most: 100, zero: 5 };
const STEP = { unit: 'mm', fixed: true, above: 0, zero: 1 };
const TURN = { unit: 'deg', above: 0, zero: 15 };
const HEIGHT = { unit: 'mm', fixed: true };

export function gridSettings(): void {
  const { viewer, sketcher } = A;
  const modes: [string, string][] = [
    ['adaptive', 'Adaptive'],
    ['fixed', 'Fixed'],
  ];
  const rows = [
    field('Grid', choice('gridmode', modes, A.gridMode)),
    field('Major grid spacing', numberField('gridmajor', viewer.gridMajor || 50, SPACING)),
    field('Minor subdivisions', numberField('gridminor', A.gridMinor || 5, SUBDIVISIONS)),
    field('Layout Grid', tick('gridshown', gridShown())),
    ...(sketcher ? [field('Snap to Grid', tick('gridsnap', sketcher.snapGrid))] : []),
  ];
  form('GRID SETTINGS', rows, () => {
    A.gridMode = typed('gridmode') as 'adaptive' | 'fixed';
    A.gridMinor = numberIn('gridminor');
    const major = numberIn('gridmajor');
    if (sketcher) sketcher.snapGrid = ticked('gridsnap');
    viewer.gridFixed = A.gridMode === 'fixed';
    viewer.setGridSpacing(major, major / A.gridMinor);
    showGrid(ticked('gridshown'));
  });
}

export function setIncrements(): void {
  const rows = [
    field('Move distance', numberField('incdist', A.incDist || 1, STEP)),
    field('Rotate angle', numberField('incang', A.incAng || 15, TURN)),
  ];
  form('SET INCREMENTS', rows, () => {
    A.incDist = numberIn('incdist');
    A.incAng = numberIn('incang');
  });
}

export function groundPlaneOffset(): void {
  form('GROUND PLANE OFFSET', field('Offset', numberField('ground', A.groundOffset, HEIGHT)), () => {
    A.groundOffset = numberIn('ground');
    if (A.viewer.grid) A.viewer.grid.position.z = A.groundOffset;
    A.viewer.requestRender();
  });
}
