// Boards for tests: parts placed by hand, or strewn about by a seed.
import { dice } from '../../../base/dice.test-kit';
import { newBoard } from '../document';
import { partPads } from '../placement';
import type { Board, BoardPart } from '../types';

/** `nets` names the net of each pad in turn; an empty one leaves the pad open. */
export function place(
  brd: Board,
  dev: string,
  x: number,
  y: number,
  nets: string[],
  more: Partial<BoardPart> = {},
) {
  const part: BoardPart = {
    ref: `P${brd.parts.length + 1}`,
    dev,
    fp: null,
    value: '',
    x,
    y,
    rot: 0,
    side: 'top',
    ...more,
  };
  brd.parts.push(part);
  brd.netOf ??= {};
  for (const [k, pad] of partPads(part).entries()) if (nets[k]) brd.netOf[`${part.ref}.${pad.n}`] = nets[k];
}

// biome-ignore format: device and footprint
const KINDS = [['R', '0603'], ['R', 'AXIAL-0.3'], ['IC8', 'SOIC-8'], ['IC8', 'DIP-8'], ['NPN', 'TO-92'], ['NPN', 'SOT-23'], ['HDR4', '1X4']];
const ROOM = 15;

/** One part in each square, off the grid, on either side and at any angle; and a hole between four of them. */
export function randomBoard(seed: number, columns: number, rows: number): Board {
  const { below, between, pick } = dice(seed);
  const brd = { ...newBoard(), w: ROOM * columns, h: ROOM * rows };
  brd.holes.push({ id: 'h', x: ROOM, y: ROOM, d: 3.2 });
  for (let k = 0; k < columns * rows; k++) {
    const [x, y] = [k % columns, Math.floor(k / columns)].map(i => ROOM * (i + 0.5) + between(-0.8, 0.8));
    const [dev, fp] = pick(KINDS);
    const nets = Array.from({ length: 8 }, () => (below(8) ? `N${below(1.3 * columns * rows)}` : ''));
    place(brd, dev, x, y, nets, { fp, rot: pick([0, 90, 270, 30]), side: below(4) ? 'top' : 'bottom' });
  }
  return brd;
}
