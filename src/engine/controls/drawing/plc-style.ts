// The colours of the PLC look, the same on the screen and on paper, and what its cells are drawn from.
import { line, stroked, type Attributes } from '../../../base/svg';
import type { InstructionType } from '../ladder/instructions';
import type { LadderDevice } from '../types';
import type { SimView } from './sim-view';

export const PLC = { ink: '#000', soft: '#4b4b4b', paper: '#fff', blue: '#1d4f91', green: '#15a34a' };

export interface PlcCell {
  e: LadderDevice;
  T: InstructionType;
  /** Left edge, centre and line. */
  x0: number;
  cx: number;
  y: number;
  view: SimView;
  /** Power at its left and right node, and its own truth. */
  left: boolean;
  right: boolean;
  lit: boolean;
}

export const plcPen = (on: boolean): Attributes => (on ? stroked(PLC.green, 2.7) : stroked(PLC.ink, 1.3));
export const plcWire = (x1: number, x2: number, y: number, on = false): string =>
  x2 > x1 ? line(x1, y, x2, y, plcPen(on)) : '';
