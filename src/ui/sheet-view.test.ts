import { expect, test } from 'vitest';
import { roundTo } from '../base/numbers';
import { SheetView, wheelZoom } from './sheet-view';

const upwards = () => new SheetView({ up: true, zoom: [0.3, 200] }, { x: 300, y: 300, k: 6 });

test('the wheel keeps the point under the pointer, also at the limit', () => {
  const view = upwards();
  view.zoomAt([400, 200], wheelZoom(100));
  expect([view.k.toFixed(5), view.x.toFixed(3), view.y.toFixed(3)]).toEqual([
    '5.16425',
    '313.929',
    '286.071',
  ]);
  view.zoomAt([400, 200], wheelZoom(-1e4));
  expect([view.k, view.toSheet([400, 200]).map(x => roundTo(x, 3))]).toEqual([200, [16.667, 16.667]]);
});

test.each([true, false])('a fit fills what is not covered, with y growing upwards %s', up => {
  const view = new SheetView({ up, zoom: [0.1, 100] }, { width: 1000, height: 700 });
  view.fit([10, 20, 30, 70], { left: 300, top: 50, bottom: 150 });
  const corners = [view.toPixel([10, 20]), view.toPixel([30, 70])];
  expect(corners).toEqual(
    up
      ? [
          [550, 550],
          [750, 50],
        ]
      : [
          [550, 50],
          [750, 550],
        ],
  );
  expect(view.toSheet(view.toPixel([3, 4]))).toEqual([3, 4]);
});
