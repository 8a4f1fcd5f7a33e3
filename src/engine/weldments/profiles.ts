// The bars that frames are made of, and their sections: centred on the line, x across and y up.
import type { Vec2 } from '../../base/vec';

/** A polygon, a rectangle with rounded corners or a circle. */
export type Outline = { corners: Vec2[] } | { w: number; h: number; r: number } | { diameter: number };

/**
 * Outlines are centred on the origin, where the line of a member runs. A bar is drawn from `outer`
 * less `bore`; what it takes out of another member is `envelope`, or else `outer` without the
 * bore, so a coped end never reaches into a tube.
 */
export interface Section {
  outer: Outline;
  bore?: Outline;
  /** The room that it takes from a member coped to it, where that is more than `outer`. */
  envelope?: Outline;
  /**
   * Width and height are those of the box around `outer`. The standing bars compare them with a
   * measured body to tell whether it still has its bare section, so they must agree with the
   * outline.
   */
  width: number;
  height: number;
}

interface ProfileKind {
  name: string;
  /**
   * The first row is also the default, so its place matters. Labels are matched letter for letter,
   * and a renamed one falls back to that first row.
   */
  sizes: [label: string, ...dimensions: number[]][];
  /**
   * Takes the numbers of a row in their order, so the columns of a table must follow the
   * parameters. A number left out arrives as undefined.
   */
  section(...dimensions: number[]): Section;
}

/**
 * Both corner arcs share a centre, which keeps the wall even around the bend: for 20 x 20 x 2 the
 * outer radius 4 and the inner radius 2 are both struck from 6, as 10 - 4 and 8 - 2.
 */
const tube = (w: number, h: number, t: number): Section => ({
  outer: { w, h, r: 2 * t },
  bore: { w: w - 2 * t, h: h - 2 * t, r: t },
  width: w,
  height: h,
});

/**
 * Without a wall the bar is solid, as the round bars are. With one, 33.4 and 3.38 leave a bore of
 * 26.64.
 */
const round = (diameter: number, wall?: number): Section => ({
  outer: { diameter },
  bore: wall ? { diameter: diameter - 2 * wall } : undefined,
  width: diameter,
  height: diameter,
});

/** `corners` count from the lower left corner of the box around them. */
const polygon = (width: number, height: number, ...corners: Vec2[]): Section => ({
  outer: { corners: corners.map(([x, y]) => [x - width / 2, y - height / 2]) },
  width,
  height,
});

const rectangle = (w: number, h: number) => polygon(w, h, [0, 0], [w, 0], [w, h], [0, h]);

/**
 * The legs run along the bottom and the left side. It is the box that is centred on the line, not
 * the centroid of the steel.
 */
const angle = (a: number, b: number, t: number) =>
  polygon(a, b, [0, 0], [a, 0], [a, t], [t, t], [t, b], [0, b]);

/**
 * The height comes first here, as in the labels, but `polygon` wants the width first. The web is
 * on the left and the flanges open to the right.
 */
const channel = (h: number, b: number, web: number, flange: number) =>
  polygon(b, h, [0, 0], [b, 0], [b, flange], [web, flange], [web, h - flange], [b, h - flange], [b, h], [0, h]); // biome-ignore format: an outline

function beam(h: number, b: number, web: number, flange: number): Section {
  // The right half, from the bottom up. A half turn about the middle then gives the left half from
  // the top down, so the outline closes without crossing itself.
  const right: Vec2[] = [[b, 0], [b, flange], [(b + web) / 2, flange], [(b + web) / 2, h - flange], [b, h - flange], [b, h]]; // biome-ignore format: an outline
  return polygon(b, h, ...right, ...right.map(([x, y]): Vec2 => [b - x, h - y]));
}

/**
 * Half the opening between the lips, which is thus 22.2 wide whatever the width of the strut.
 */
const HALF_SLOT = 11.1;

/** A channel whose lips turn down into it, or two of them back to back. */
function strut(w: number, height: number, t: number, backToBack = 0): Section {
  const h = backToBack ? height / 2 : height;
  // The height at which the lips end. They hang down 9.5, but no more than 0.45 of a low channel:
  // at 20.6 high that is 9.27, so they end at 11.33 and stay in its upper half.
  const lip = h - Math.min(9.5, 0.45 * h);
  const slot = w / 2 + HALF_SLOT;
  const right: Vec2[] = [[w, h], [slot, h], [slot, lip], [slot + t, lip], [slot + t, h - t], [w - t, h - t], [w - t, t]]; // biome-ignore format: an outline
  const top = [...right, ...right.map(([x, y]): Vec2 => [w - x, y]).reverse()];
  // Back to back, one channel is lifted by its own height and the other is that one turned by
  // half. The floors merge into one of twice the thickness, and the outer sides run straight
  // through, so no corners are wanted at the seam.
  const corners: Vec2[] = backToBack
    ? [...top.map(([x, y]): Vec2 => [x, h + y]), ...top.map(([x, y]): Vec2 => [w - x, h - y])]
    : [[0, 0], [w, 0], ...top];
  // The full rectangle keeps a coped member out of the hollow, where the outline alone would let
  // it reach in through the slot.
  return { ...polygon(w, height, ...corners), envelope: rectangle(w, height).outer };
}

// biome-ignore format: a table
export const PROFILES: Record<string, ProfileKind> = {
  sqtube: {
    name: 'Square Tube',
    // Rows of square tube give the side once, so it is passed on as both width and height.
    section: (w, t) => tube(w, w, t),
    sizes: [
      ['20 x 20 x 2', 20, 2], ['25 x 25 x 2', 25, 2], ['30 x 30 x 2', 30, 2], ['40 x 40 x 3', 40, 3],
      ['50 x 50 x 3', 50, 3], ['60 x 60 x 4', 60, 4], ['80 x 80 x 4', 80, 4], ['100 x 100 x 5', 100, 5],
      ['1" x 1" x 0.065"', 25.4, 1.651], ['1-1/2" x 1-1/2" x 0.083"', 38.1, 2.1082],
      ['2" x 2" x 0.120"', 50.8, 3.048], ['3" x 3" x 3/16"', 76.2, 4.7625],
    ],
  },
  rectube: {
    name: 'Rectangular Tube',
    section: tube,
    sizes: [
      ['40 x 20 x 2', 40, 20, 2], ['50 x 25 x 2', 50, 25, 2], ['60 x 40 x 3', 60, 40, 3], ['80 x 40 x 3', 80, 40, 3],
      ['100 x 50 x 4', 100, 50, 4], ['2" x 1" x 0.083"', 50.8, 25.4, 2.1082], ['3" x 2" x 0.120"', 76.2, 50.8, 3.048],
      ['4" x 2" x 3/16"', 101.6, 50.8, 4.7625],
    ],
  },
  angle: {
    name: 'Angle',
    section: angle,
    sizes: [
      ['20 x 20 x 3', 20, 20, 3], ['25 x 25 x 3', 25, 25, 3], ['30 x 30 x 3', 30, 30, 3], ['40 x 40 x 4', 40, 40, 4],
      ['50 x 50 x 5', 50, 50, 5], ['60 x 60 x 6', 60, 60, 6], ['1" x 1" x 1/8"', 25.4, 25.4, 3.175],
      ['1-1/2" x 1-1/2" x 3/16"', 38.1, 38.1, 4.7625], ['2" x 2" x 1/4"', 50.8, 50.8, 6.35],
    ],
  },
  channel: {
    name: 'Channel',
    section: channel,
    sizes: [
      ['50 x 25 x 5', 50, 25, 5, 5], ['80 x 45 x 6', 80, 45, 6, 8], ['100 x 50 x 6', 100, 50, 6, 8.5],
      ['C3 x 4.1', 76.2, 35.8, 4.3, 6.9], ['C4 x 5.4', 101.6, 40.1, 4.7, 7.5],
    ],
  },
  ibeam: {
    name: 'I-Beam',
    section: beam,
    sizes: [
      ['IPE 80', 80, 46, 3.8, 5.2], ['IPE 100', 100, 55, 4.1, 5.7], ['IPE 120', 120, 64, 4.4, 6.3],
      ['IPE 160', 160, 82, 5, 7.4], ['W4 x 13', 106, 103, 7.1, 8.8], ['W6 x 9', 150, 100, 4.3, 5.5],
    ],
  },
  pipe: {
    name: 'Pipe (Sch 40)',
    section: round,
    sizes: [
      ['1/2"', 21.3, 2.77], ['3/4"', 26.7, 2.87], ['1"', 33.4, 3.38], ['1-1/4"', 42.2, 3.56],
      ['1-1/2"', 48.3, 3.68], ['2"', 60.3, 3.91], ['3"', 88.9, 5.49],
    ],
  },
  emt: {
    name: 'EMT Conduit',
    section: round,
    sizes: [
      ['1/2"', 17.93, 1.07], ['3/4"', 23.42, 1.24], ['1"', 29.54, 1.45], ['1-1/4"', 38.35, 1.65],
      ['1-1/2"', 44.2, 1.65], ['2"', 55.8, 1.65],
    ],
  },
  roundbar: {
    name: 'Round Bar',
    section: round,
    sizes: [['10', 10], ['12', 12], ['16', 16], ['20', 20], ['25', 25], ['1/2"', 12.7], ['3/4"', 19.05], ['1"', 25.4]],
  },
  flatbar: {
    name: 'Flat Bar',
    section: rectangle,
    sizes: [
      ['25 x 3', 25, 3], ['25 x 5', 25, 5], ['40 x 5', 40, 5], ['50 x 6', 50, 6],
      ['1" x 1/8"', 25.4, 3.175], ['2" x 1/4"', 50.8, 6.35],
    ],
  },
  strut: {
    name: 'Strut Channel',
    section: strut,
    sizes: [
      ['1-5/8" x 1-5/8" 12 ga', 41.3, 41.3, 2.66], ['1-5/8" x 13/16" 12 ga', 41.3, 20.6, 2.66],
      ['1-5/8" x 1-5/8" 14 ga', 41.3, 41.3, 1.9], ['1-5/8" x 3-1/4" back-to-back', 41.3, 82.6, 2.66, 1],
    ],
  },
};

/** A size that the kind does not have stands for its first. */
export function dimsOf(kind: string, size?: string): { label: string; d: number[] } {
  // Asking for an own key also refuses inherited names such as `toString`, which a plain lookup
  // would find.
  if (!Object.hasOwn(PROFILES, kind)) throw new Error(`Unknown profile type: ${kind}`);
  const { sizes } = PROFILES[kind];
  // The label comes from the row that was found, so a weld record names the size that was really
  // built and not the one asked for.
  const [label, ...d] = sizes.find(([name]) => name === size) ?? sizes[0];
  return { label, d };
}

/**
 * An unknown kind gives no label with a hole in it, since `dimsOf` throws before the text is
 * complete.
 */
export const profileLabel = (kind: string, size?: string): string =>
  `${PROFILES[kind]?.name} ${dimsOf(kind, size).label}`;

export function sectionOf(kind: string, size?: string): Section {
  // Goes first because its check of the kind also guards the lookup below.
  const { d } = dimsOf(kind, size);
  return PROFILES[kind].section(...d);
}
