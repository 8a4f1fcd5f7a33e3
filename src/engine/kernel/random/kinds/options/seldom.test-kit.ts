// What the other random parts leave out: areas picked out of crossing outlines, extrusions that end on round walls from
// within, pipes and routes, sheets made thick, bodies parted by sheets, and what stands on a round wall.
import { toRadians } from '../../../../../base/numbers';
import { add, cross, dist, dot, m4Move, norm, scale, segDist, sub, type Vec2, type Vec3 } from '../../../../../base/vec'; // biome-ignore format: one line
import { filletedSpine, routeSpec } from '../../../../routing';
import { planeFromNormal, toLocal3, toWorld } from '../../../planes';
import { type Depth, joined, without } from '../../judges/depths.test-kit';
import { area, type Maker, OPS, type Op, placed, spot, WAYS } from './options.test-kit'; // biome-ignore format: one line
import { level, sketch } from '../vessels.test-kit';

/** One or two of the three areas that two crossing circles make. */
const picked: Maker = (kind, size, id, before, block) => {
  const plane = planeFromNormal(spot(size, block), kind.pick(WAYS));
  const [r, s] = [size.between(5, 9), size.between(5, 9)];
  // For two circles, a gap below |r - s| would put one inside the other, and one above r + s would
  // part them. The 1.5 on both bounds keeps each of the three areas from shrinking to a sliver: r
  // = 6 and s = 8 allow gaps from 3.5 to 12.5.
  const gap = size.between(Math.abs(r - s) + 1.5, r + s - 1.5);
  const other = kind.pick(['circle', 'rect']);
  // With its corners outside the circle, a rectangle would part it into more than these areas.
  const from = other === 'rect' ? Math.max(gap - s, -2) : gap - s;
  // Depths are positive inside and negative outside, so a minimum intersects two shapes and a
  // minus sign turns a shape into what surrounds it.
  const inA = (x: number, y: number) => r - Math.hypot(x, y);
  const inB = (x: number, y: number) =>
    other === 'circle' ? s - Math.hypot(x - gap, y) : Math.min(x - from, 30 - x, 4 - Math.abs(y));
  // Halfway between the left border of the second shape and the right border of the first. With r
  // = 6, s = 8 and gap = 10, from is 2 and left is 4, which lies 2 deep in both circles.
  const left = (from + r) / 2; // within both
  // Each entry pairs a point within an area with the depth of that same area: the first shape
  // alone, both, the second alone. The point goes into the record and the formula into the
  // expected solid, so the two must be changed together.
  const areas: [Vec2, (a: number, b: number) => number][] = [
    [[-r + 0.2, 0], (a, b) => Math.min(a, -b)],
    [[left, 0], (a, b) => Math.min(a, b)],
    [[other === 'circle' ? gap + s - 0.2 : 29, 0], (a, b) => Math.min(-a, b)],
  ];
  const chosen = kind.pick([[0], [1], [2], [0, 1], [0, 2], [1, 2], [0, 1, 2]]);
  const length = size.between(3, 20) * kind.pick([1, -1]);
  const solid: Depth = p => {
    const [x, y, z] = toLocal3(plane, p);
    const [a, b] = [inA(x, y), inB(x, y)];
    const depths = areas.map(([, how]) => how(a, b));
    // The areas exclude one another, so at most one depth is positive. For r = 6, s = 8, gap = 10
    // the point (4, 0) has a = b = 2 and depths -2, 2, -2, which makes at 1. On a border or
    // outside all three, at is -1, and the largest of the chosen depths decides.
    const at = depths.findIndex(depth => depth > 0);
    // Between two chosen areas there is no border.
    const flat = chosen.includes(at) ? depths[at] : Math.max(...chosen.map(i => depths[i]));
    // The sign folds a backward extrusion onto the forward case: with length -7 and z = -3 the two
    // ends are 3 and 4 away.
    return Math.min(flat, z * Math.sign(length), Math.abs(length) - z * Math.sign(length));
  };
  const entities = [
    { t: 'circle', c: [0, 0], r },
    other === 'circle' ? { t: 'circle', c: [gap, 0], r: s } : { t: 'rect', a: [from, -4], b: [30, 4] },
  ];
  const op = kind.pick<Op>(['join', 'cut', 'new', 'intersect']);
  const type = 'extrude';
  const record = {
    id,
    type,
    op,
    sketch: `${id}s`,
    distance: length,
    profilePts: chosen.map(i => areas[i][0]),
    profileV: 2,
  };
  return {
    name: `areas ${chosen} of circle and ${other} ${op}`,
    records: [sketch(`${id}s`, plane, entities), record],
    solid: OPS[op](before, solid),
  };
};

/** From the middle of a pipe out to its wall, or from outside onto a cone, a ball or a ring. */
const spoke: Maker = (kind, size, id, before) => {
  const [x0, z0] = [90, 10];
  const own = area(kind, size);
  const what = kind.pick(['pipe', 'pipe', 'ball', 'hollow ball', 'cone']);
  const [r, wall, gap] = [size.between(20, 30), size.between(1, 5), size.between(3, 12)];
  const inner = r - wall;
  const isIn = what === 'pipe' || what === 'hollow ball';
  const way = kind.pick<Vec3>([
    [1, 0, 0],
    [-1, 0, 0],
  ]);
  const lean = toRadians(20);
  // From within, the start lies 3 to 12 off the axis, while inner is at least 20 - 5 = 15, so the
  // sketch plane stands in the hollow. From outside it stands r + gap before the nearest point of
  // a ball.
  const start: Vec3 = isIn ? [x0 - gap, 0, z0] : [x0 - 2 * r - gap, 0, z0];
  const plane = planeFromNormal(start, way);
  const toPipe = (p: Vec3) => Math.hypot(p[0] - x0, p[1]);
  const toMiddle = (p: Vec3) => dist(p, [x0, 0, z0]);
  // The radius shrinks evenly from r at the foot to r - 40 * tan(20°), about r - 14.6, at the top
  // 80 higher. The difference is measured level rather than square to the slanted wall, so the
  // factor 0.9 keeps it from overstating the true distance.
  const cone = (p: Vec3) => (r - (p[2] - z0 + 40) * Math.tan(lean) * 0.5 - toPipe(p)) * 0.9;
  const host: Depth = p =>
    what === 'pipe'
      ? Math.min(r - toPipe(p), toPipe(p) - inner, 40 - Math.abs(p[2] - z0))
      : what === 'ball'
        ? r - toMiddle(p)
        : what === 'hollow ball'
          ? Math.min(r - toMiddle(p), toMiddle(p) - inner)
          : Math.min(cone(p), 40 - Math.abs(p[2] - z0));
  // Where the bar may be: in the hollow for the two hosts that are entered from within, outside
  // the body for the others. It complements the host at the shared wall, so bar and host meet
  // there without overlapping.
  const inside = (p: Vec3) =>
    what === 'pipe'
      ? inner - toPipe(p)
      : what === 'hollow ball'
        ? inner - toMiddle(p)
        : what === 'ball'
          ? toMiddle(p) - r
          : -cone(p);
  const bar: Depth = p => {
    const [x, y] = toLocal3(plane, p);
    // The bar runs toward +x even when the plane's normal points to -x, because the face it ends
    // on lies on that side of the start. From outside it must also stop at x0: the space behind a
    // ball or cone is outside the host too, and would otherwise count as more bar.
    const ahead = isIn ? p[0] - start[0] : Math.min(p[0] - start[0], x0 - p[0]);
    return Math.min(own.depth([x, y], 0), ahead, inside(p));
  };
  // The records that build each host, which have to agree with the depths in host. The cutting
  // cylinder of the pipe passes both ends by 5, so it leaves no skin there. The cone's profile is
  // drawn in an upright plane whose y is the world's z, which is why it is turned about y.
  const hosts: Record<string, object[]> = {
    pipe: [
      { id: `${id}r`, type: 'cylinder', op: 'new', radius: r, height: 80, at: [x0, 0, z0 - 40] },
      { id: `${id}h`, type: 'cylinder', op: 'cut', radius: inner, height: 90, at: [x0, 0, z0 - 45] },
    ],
    ball: [{ id: `${id}r`, type: 'sphere', op: 'new', radius: r, at: [x0, 0, z0] }],
    'hollow ball': [
      { id: `${id}r`, type: 'sphere', op: 'new', radius: r, at: [x0, 0, z0] },
      { id: `${id}h`, type: 'sphere', op: 'cut', radius: inner, at: [x0, 0, z0] },
    ],
    cone: [
      sketch(
        `${id}k`,
        { o: [x0, 0, z0 - 40], x: [1, 0, 0], n: [0, -1, 0] },
        [
          [
            [0, 0],
            [r, 0],
          ],
          [
            [r, 0],
            [r - 40 * Math.tan(lean), 80],
          ],
          [
            [r - 40 * Math.tan(lean), 80],
            [0, 80],
          ],
          [
            [0, 80],
            [0, 0],
          ],
        ].map(([a, b]) => ({ t: 'line', a, b })),
      ),
      { id: `${id}r`, type: 'revolve', op: 'new', sketch: `${id}k`, axis: 'y', angle: 360 },
    ],
  };
  // The offset from x0 to a point on the wall where the bar ends: the far inner wall from within,
  // the near wall from outside. The cone is met at half its height, where its radius is r - 7.3,
  // so r = 25 gives about -17.7.
  const reach = isIn ? inner : what === 'ball' ? -r : -(r - 40 * Math.tan(lean) * 0.5);
  const toFace = { o: [x0 + reach, 0, z0] };
  const op = kind.pick(['join', 'new']);
  // The host comes first, since the extrusion ends on one of its faces, and the sketch comes
  // before the extrusion that uses it.
  const records = [
    ...hosts[what],
    sketch(`${id}s`, plane, own.entities),
    { id, type: 'extrude', op, sketch: `${id}s`, distance: 5, extent: 'object', toFace },
  ];
  return { name: `extrude to ${what} ${op}`, records, solid: joined(before, joined(host, bar)) };
};

/** Along lines with rounded or sharp corners. */
const piped: Maker = (kind, size, id, before) => {
  const plane = planeFromNormal([0, 0, size.between(0, 20)], kind.pick(WAYS));
  // The direction of the second leg, measured from the sketch's x axis and not from the first leg,
  // which may slope a little itself.
  const bend = toRadians(size.between(15, 110) * kind.pick([1, -1]));
  const a: Vec2 = [-40, size.between(-8, 8)];
  const b: Vec2 = [size.between(-10, 10), size.between(-8, 8)];
  // Two points make a single straight leg, three add a corner at b followed by a leg of 40.
  const pts: Vec2[] = [a, b, [b[0] + 40 * Math.cos(bend), b[1] + 40 * Math.sin(bend)]].slice(
    0,
    kind.whole(2, 3),
  ) as Vec2[];
  const diameter = size.between(3, 9);
  // At most 1.3, below the smallest outer radius of 1.5, so a hollow pipe always keeps a bore.
  const thickness = size.between(0.5, 1.3);
  const hollow = kind.next() < 0.5;
  const sectionType = kind.pick(['round', 'round', 'square']);
  const op = kind.pick<Op>(['join', 'cut', 'new', 'cut']);
  const ends = pts.map(p => toWorld(plane, p));
  const solid: Depth = p => {
    // Each leg is measured by itself: s runs along it from its start, and flat is what remains of
    // the offset square to it.
    const depths = ends.slice(1).map((end, i) => {
      const start = ends[i];
      const d = norm(sub(end, start));
      const v = sub(p, start);
      const s = dot(v, d);
      const flat = sub(v, scale(d, s));
      // It begins level, and turns with the line.
      const first = norm(sub(ends[1], ends[0]));
      // A square section needs to know how it is rolled about its leg. Its first side is set on
      // the first leg, then split into a part along the plane's normal, which stays, and a part in
      // the plane, which turns with the leg. On the first leg this gives back the same side.
      const level = planeFromNormal(ends[0], first).x;
      const side = add(
        scale(plane.n, dot(level, plane.n)),
        scale(cross(plane.n, d), dot(level, cross(plane.n, first))),
      );
      const out =
        sectionType === 'square'
          ? Math.max(Math.abs(dot(flat, side)), Math.abs(dot(flat, cross(d, side))))
          : Math.hypot(...flat);
      // A hollow wall lies between the outer border and one thickness further in. With diameter 6
      // and thickness 1, a point 2.5 out is 0.5 deep, and one 1 out is in the bore at -1. The 1e3
      // stands for no bore and never wins the minimum.
      const section = Math.min(diameter / 2 - out, hollow ? out - diameter / 2 + thickness : 1e3);
      return Math.min(section, s, dist(start, end) - s);
    });
    // The legs are modelled with flat ends, which says nothing of how the corner is filled. A
    // depth of 0 commits to neither inside nor outside, here within 2.5 diameters of the bend.
    if (pts.length > 2 && dist(p, ends[1]) < diameter * 2.5) return 0;
    return Math.max(...depths);
  };
  const lines = pts.slice(1).map((end, i) => ({ t: 'line', a: pts[i], b: end }));
  const record = { id, type: 'pipe', op, path: `${id}s`, diameter, thickness, hollow, sectionType };
  return {
    name: `pipe ${sectionType}${hollow ? ' hollow' : ''} ${op}`,
    records: [sketch(`${id}s`, plane, lines), record],
    solid: OPS[op](before, solid),
  };
};

/**
 * A conduit, cable or wire through four points. The expected solid is measured from the same
 * filleted spine that the routing code gives, so it tests the sweep around that line and not the
 * line itself.
 */
const routed: Maker = (kind, size, id, before) => {
  const way = kind.pick([
    { kind: 'conduit', ctype: 'emt', size: '1/2"' },
    { kind: 'conduit', ctype: 'pvc', size: '1"' },
    { kind: 'cable', od: 6 },
    { kind: 'wire', size: '1/0' },
  ]);
  // Half of the time this is 0, which means no bend of its own: the spine then takes the usual
  // radius from routeSpec, and the record leaves the field out.
  const bend = kind.pick([0, 1]) * size.between(35, 60);
  const { od, id: bore, bend: usual } = routeSpec(way as never);
  const pts: Vec3[] = [
    [-200, 0, 60],
    [size.between(-20, 20), size.between(-60, 60), size.between(60, 120)],
    [150, size.between(100, 200), 80],
    [200, 150, 300],
  ];
  const { pieces } = filletedSpine(pts, bend || usual);
  // A piece of two points is straight. One of three is an arc, with b taken as its middle, and is
  // broken into 40 chords so that a single distance to segments serves for both.
  const line = pieces.flatMap(([a, b, c]) => {
    if (!c) return [[a, b]];
    const v = norm(sub(sub(b, a), scale(norm(sub(c, a)), dot(sub(b, a), norm(sub(c, a))))));
    const half = dist(a, c) / 2;
    const rise = dot(sub(b, a), v);
    // The radius from half the chord and the rise of the arc above it. With half = 30 and rise =
    // 10 it is (900 + 100) / 20 = 50; the centre then lies 40 below the chord, and turn is
    // asin(0.6), about 37° to either side. The chords stray from that arc by less than 0.01. A b
    // on the straight line from a to c would make the rise 0, so such a piece must come with two
    // points.
    const r = (half * half + rise * rise) / (2 * rise);
    const [u, o] = [norm(sub(c, a)), add(scale(add(a, c), 0.5), scale(v, rise - r))];
    const turn = Math.asin(Math.min(1, half / r));
    const at = (t: number) => add(o, add(scale(u, r * Math.sin(t)), scale(v, r * Math.cos(t))));
    return Array.from({ length: 40 }, (_, i) => [
      at(-turn + (2 * turn * i) / 40),
      at(-turn + (2 * turn * (i + 1)) / 40),
    ]);
  });
  const solid: Depth = p => {
    const out = Math.min(...line.map(([a, b]) => segDist(p, a, b)));
    // The distance to a segment rounds off both ends of the line, so nothing is claimed within one
    // outer diameter of them.
    if (dist(p, pts[0]) < od || dist(p, pts[3]) < od) return 0;
    return Math.min(od / 2 - out, bore ? out - bore / 2 : 1e3);
  };
  return {
    name: `route ${way.kind}`,
    records: [{ id, type: 'route', ...way, pts, ...(bend && { bend }) }],
    solid: joined(before, solid),
  };
};

/** A sheet from a line, an arc or a turned line, made thick. */
const thick: Maker = (kind, size, id, before, block) => {
  const plane = planeFromNormal(spot(size, block), kind.pick(WAYS));
  const [t, length, r] = [size.between(0.8, 4), size.between(6, 25), size.between(6, 14)];
  const what = kind.pick(['line', 'arc', 'circle', 'turned', 'flat']);
  // Just the circle is also thickened to one side. The formulas for the other shapes put the sheet
  // in the middle of the wall, so they need symmetric to stay true.
  const symmetric = what !== 'circle' || kind.next() < 0.5;
  const op = kind.pick<Op>(['join', 'cut', 'new', 'intersect']);
  // How far the wall goes outward and inward from the sheet. With t = 3 a symmetric ring covers r
  // - 1.5 to r + 1.5, a one-sided one r to r + 3.
  const [out, inn] = symmetric ? [t / 2, t / 2] : [t, 0];
  const a1 = toRadians(size.between(60, 300));
  const solid: Depth = p => {
    const [x, y, z] = toLocal3(plane, p);
    const ring = Math.hypot(x, y);
    if (what === 'line') return Math.min(t / 2 - Math.abs(y), r - Math.abs(x), z, length - z);
    if (what === 'circle') return Math.min(r + out - ring, ring - r + inn, z, length - z);
    if (what === 'flat') return Math.min(r - ring, t / 2 - Math.abs(z));
    if (what === 'arc') {
      const at = (Math.atan2(y, x) + 2 * Math.PI) % (2 * Math.PI);
      // The angle to the nearer end of the arc. The last term looks across the jump at 0: with a1
      // = 90°, a point at 350° is 10° from the start and not 260° from the end.
      const gap = Math.min(at, Math.abs(at - a1), 2 * Math.PI - at);
      // The distance to the flat end, positive within the sweep. Past a quarter turn the centre is
      // the nearest point of that end, so the sine is held at 1 and the distance is ring itself.
      const ends = ring * Math.sin(Math.min(gap, Math.PI / 2)) * (at < a1 ? 1 : -1);
      return Math.min(r + t / 2 - ring, ring - r + t / 2, z, length - z, ends);
    }
    // A cone, from r at the foot to r / 2 at the top, about the sketch's y.
    const [s, d] = [Math.hypot(x, z), Math.hypot(r / 2, length)];
    const off = ((s - r) * length + (y * r) / 2) / d;
    const along = (-(s - r) * r) / 2 / d + (y * length) / d;
    return Math.min(t / 2 - Math.abs(off), along, d - along);
  };
  const entities =
    what === 'line'
      ? [{ t: 'line', a: [-r, 0], b: [r, 0] }]
      : what === 'arc'
        ? [{ t: 'arc', c: [0, 0], r, a0: 0, a1 }]
        : what === 'turned'
          ? [{ t: 'line', a: [r, 0], b: [r / 2, length] }]
          : [{ t: 'circle', c: [0, 0], r }];
  const sheet =
    what === 'turned'
      ? { type: 'revolve', axis: 'y', angle: 360, surface: true }
      : what === 'flat'
        ? { type: 'patch' }
        : { type: 'extrude', distance: length, surface: true };
  // The thickening names the sheet by its id, so the sheet has to be made first, and from the same
  // sketch.
  const records = [
    sketch(`${id}s`, plane, entities),
    { id: `${id}q`, sketch: `${id}s`, ...sheet },
    { id, type: 'thicken', bodies: [`${id}q`], thickness: t, symmetric, op },
  ];
  return { name: `thicken ${what} ${op}`, records, solid: OPS[op](before, solid) };
};

/** The piece of the block on one side of a sheet taken away, or all pieces kept. */
const parted: Maker = (kind, size, id, before, [w, d, h]) => {
  const what = kind.pick(['arc', 'corner', 'sheet', 'ball', 'closed']);
  const plane = level(-5);
  const r = size.between(30, 60);
  const y = size.between(-d / 4, d / 4);
  const tilt = size.between(-4, 4);
  // The ball is centred at the height of the block's top, so half of it sinks in and half stands
  // out.
  const [radius, at] = [size.between(6, 9), [-w / 4, -d / 4, h] as Vec3];
  const hosts: object[] =
    what === 'ball'
      ? [{ id: `${id}q`, type: 'sphere', op: 'new', radius, at }]
      : what === 'sheet'
        ? [
            sketch(`${id}s`, plane, [{ t: 'line', a: [-60, y - tilt], b: [60, y + tilt] }]),
            { id: `${id}q`, type: 'extrude', surface: true, sketch: `${id}s`, distance: 80 },
          ]
        : [
            sketch(
              `${id}s`,
              plane,
              what === 'closed'
                ? [{ t: 'circle', c: [-w / 4, -d / 4], r: 4 }]
                : what === 'arc'
                  ? [{ t: 'arc', c: [0, y - r], r, a0: 0.1, a1: Math.PI - 0.1 }]
                  : [
                      { t: 'line', a: [-60, y], b: [0, y + tilt] },
                      { t: 'line', a: [0, y + tilt], b: [60, y] },
                    ],
            ),
          ];
  // A body is named as the tool for the sheet and the ball; otherwise a sketched curve does the
  // cutting. For the corner one entity is named although the sketch holds two lines.
  const tool =
    what === 'sheet' || what === 'ball'
      ? { tool: `${id}q` }
      : { curve: { sketch: `${id}s`, entity: `${id}s0` } };
  // A cut without width takes nothing away, so the pieces together still fill the part as it was.
  // The ball has a volume of its own and is expected to stay beside them; the sheet has none to
  // add.
  const kept = what === 'ball' ? joined(before, p => radius - dist(p, at)) : before;
  return {
    name: `split by ${what}`,
    records: [...hosts, { id, type: 'splitbody', body: 'a', ...tool }],
    solid: kept,
  };
};

/** Posts, hooks and shapes on a round wall. */
const onRound: Maker = (kind, size, id, before) => {
  const [x0, r, z0] = [90, size.between(12, 30), 10];
  const rod: Depth = p => Math.min(r - Math.hypot(p[0] - x0, p[1]), 40 - Math.abs(p[2] - z0));
  const host = { id: `${id}r`, type: 'cylinder', op: 'new', radius: r, height: 80, at: [x0, 0, z0 - 40] };
  const out = (p: Vec3) => x0 - r - p[0]; // away from the wall where it is nearest
  const what = kind.pick(['boss', 'hole', 'emboss', 'deboss', 'hole flat']);
  if (what === 'boss') {
    const [od, hd, height] = [
      size.between(4, 9),
      kind.pick([0, 1]) * size.between(1, 3),
      size.between(3, 15),
    ];
    // The fillet is left out of the exact shape. Within the last 1.2 below the tip, a filleted
    // post gets no positive depth, while points outside it still count as outside.
    const fillet = kind.pick([0, 1]) * size.between(0.2, 0.5);
    const post: Depth = p => {
      const ring = Math.hypot(p[1], p[2] - z0);
      if (fillet && out(p) > height - 1.2) return Math.min(0, od / 2 - ring, height - out(p));
      // The post reaches inward to the rod's axis, because the wall curves away from it: with r =
      // 12 and od = 9 the wall is already 0.88 further back at the post's rim. The rod, joined
      // afterwards, fills whatever part of the bore lies within it, so the bore ends at the wall.
      return Math.min(od / 2 - ring, hd ? ring - hd / 2 : 1e3, height - out(p), x0 - p[0]);
    };
    const record = { id, type: 'boss', p: [x0 - r, 0, z0], n: [-1, 0, 0], height, od, hd, fillet };
    return {
      name: `boss on a round wall${hd ? '' : ' without a bore'}`,
      records: [host, record],
      solid: joined(before, joined(rod, post)),
    };
  }
  if (what.startsWith('hole')) {
    const [diameter, depth] = [size.between(2, 7), size.between(4, 9)];
    const through = kind.next() < 0.3;
    const cbore = kind.next() < 0.4 ? { d: diameter + 3, depth: size.between(1.5, 3) } : null;
    const csink = !cbore && kind.next() < 0.5 ? { d: diameter + 2, angle: 90 } : null;
    const drill: Depth = p => {
      const ring = Math.hypot(p[1], p[2] - z0);
      // The depth into the rod, from the plane that touches the wall where it is nearest.
      // Counterbore and countersink are measured from there as well.
      const z = -out(p);
      const bore = Math.min(diameter / 2 - ring, through ? 1e3 : depth - z);
      // A 90° countersink narrows by 1 for each 1 of depth: for diameter 4 it is 3 in radius at
      // the touching plane and meets the bore at 1. The 0.7 turns the level difference into the
      // distance square to the cone. With neither, -1e9 leaves the bore to decide.
      const wide = cbore
        ? Math.min(cbore.d / 2 - ring, cbore.depth - z)
        : csink
          ? (csink.d / 2 - ring - z) * 0.7
          : -1e9;
      return Math.max(bore, wide);
    };
    // Only the plain hole states its direction. The 'hole flat' case leaves n out, yet the same
    // solid is expected.
    const record = {
      id,
      type: 'hole',
      points: [[x0 - r, 0, z0]],
      ...(what === 'hole' && { n: [-1, 0, 0] }),
      diameter,
      depth,
      through,
      drillpoint: 'flat',
      cbore,
      csink,
    };
    // The drill has no end on the outer side, so it is taken from the rod before the rest is
    // joined. In the other order it could cut the part that stands there.
    return {
      name: `${what} in a round wall${cbore ? ' cbore' : csink ? ' csink' : ''}`,
      records: [host, record],
      solid: joined(before, without(rod, drill)),
    };
  }
  const own = area(kind, size);
  const depth = size.between(0.5, 5);
  const into = size.between(0.2, 5);
  // The sketch plane lies within the rod, into behind the nearest point of the wall, and faces
  // outward. With r = 20, into = 2 and depth = 5 it stands at x = 72: an emboss fills from there
  // to 67, which is 3 proud of the wall, and a deboss removes from 72 to 77.
  const plane = planeFromNormal([x0 - r + into, 0, z0], [-1, 0, 0]);
  const mark: Depth = p => {
    const [x, y, z] = toLocal3(plane, p);
    return Math.min(
      own.depth([x, y], 0),
      what === 'emboss' ? Math.min(depth - z, z) : Math.min(z + depth, -z),
    );
  };
  const records = [
    host,
    sketch(`${id}s`, plane, own.entities),
    { id, type: 'emboss', sketch: `${id}s`, depth, deboss: what === 'deboss' },
  ];
  return {
    name: `${what} on a round wall`,
    records,
    solid: joined(before, what === 'emboss' ? joined(rod, mark) : without(rod, mark)),
  };
};

/** A block or a rod around a part, in its place or beside it. */
const around: Maker = (kind, size, id, before) => {
  const [x0, w, d, h] = [90, size.between(10, 40), size.between(10, 40), size.between(10, 40)];
  const box = { id: `${id}r`, type: 'box', op: 'new', w, d, h, at: [x0, 0, 0] };
  const own: Depth = p => Math.min(w / 2 - Math.abs(p[0] - x0), d / 2 - Math.abs(p[1]), p[2], h - p[2]);
  const axis = kind.pick(['x', 'y', 'z']);
  const i = 'xyz'.indexOf(axis);
  const half = [w / 2, d / 2, h / 2];
  const middle: Vec3 = [x0, 0, h / 2];
  // A cylinder as long as the box along axis k, and just wide enough to hold its corners. Its
  // radius is half the diagonal of the other two sizes: 30 by 40 gives hypot(15, 20) = 25.
  const about =
    (k: number): Depth =>
    p => {
      const v = sub(p, middle);
      return Math.min(
        half[k] - Math.abs(v[k]),
        Math.hypot(...half.filter((_, j) => j !== k)) - Math.hypot(...v.filter((_, j) => j !== k)),
      );
    };
  if (kind.next() < 0.5)
    return {
      name: `cylinder in place about ${axis}`,
      records: [box, { id, type: 'replprim', body: `${id}r`, prim: 'cylinder', axis }],
      solid: joined(before, about(i)),
    };
  // The box lies within either shape, so making a new body or joining it covers the same space,
  // and op does not enter the expected solid.
  const shape = kind.pick(['cylinder', 'box']);
  const op = kind.pick(['new', 'join']);
  return {
    name: `${shape} around ${op}`,
    records: [box, { id, type: 'boundsolid', body: `${id}r`, shape, op }],
    solid: joined(before, shape === 'box' ? own : about(2)),
  };
};

/** Copies along a path, that stand in even steps. */
const stepped: Maker = (kind, size, id, before) => {
  const n = kind.whole(2, 5);
  const distance = size.between(15, 60);
  const extent = kind.pick(['spacing', 'extent']);
  // As spacing, distance is one step; as extent, it is the whole run from the first copy to the
  // last. With n = 4 and distance 60 the steps are 60 and 20. There are at least two copies, so
  // the division holds.
  const step = extent === 'spacing' ? distance : distance / (n - 1);
  const a = toRadians(size.between(0, 360));
  // The path is longer than the longest run, which is 4 steps of 60 = 240, so the last copy does
  // not pass its end.
  const end: Vec2 = [300 * Math.cos(a), 300 * Math.sin(a)];
  const path = sketch(`${id}s`, level(0), [{ t: 'line', a: [0, 0], b: end }]);
  // The first copy is the part in its own place. The path is straight, so copies that follow its
  // direction and copies that keep their own are expected to look the same.
  const solid = Array.from({ length: n }, (_, i) =>
    placed(before, m4Move([i * step * Math.cos(a), i * step * Math.sin(a), 0])),
  ).reduce(joined);
  return {
    name: `along a path by ${extent}`,
    records: [
      path,
      {
        id,
        type: 'pathpattern',
        body: 'a',
        path: `${id}s`,
        n,
        extent,
        distance,
        orientation: kind.pick(['path', 'same']),
      },
    ],
    solid,
  };
};

/** Unlike bevels along a straight edge or a round one. */
const bevelled: Maker = (kind, size, id, before, [w, d, h]) => {
  const [a, b, angle] = [size.between(0.5, 4), size.between(0.5, 4), size.between(15, 75)];
  const how = kind.pick(['distances', 'angle']);
  const flip = kind.next() < 0.5;
  // How far the bevel goes on the second face: given as such, or from the angle, where a = 2 at
  // 45° gives 2 again.
  const other = how === 'angle' ? a * Math.tan(toRadians(angle)) : b;
  const [top, side] = flip ? [other, a] : [a, other];
  const long = Math.hypot(top, side);
  // The wedge between the top, the front side and the slanted plane through top on one and side on
  // the other, divided by long to give a true distance. With top = 3 and side = 4 the old edge is
  // 12 / 5 = 2.4 from that plane. Taking v as well keeps the cut below the top, so what stands on
  // the block is left alone.
  const cut: Depth = ([, y, z]) => {
    const [u, v] = [y + d / 2, h - z];
    return Math.min(v, (top * side - u * side - v * top) / long);
  };
  // The edge is only as long as the block is wide, so whatever lies beyond its ends keeps its
  // shape.
  const solid: Depth = p => (Math.abs(p[0]) > w / 2 + 0.01 ? before(p) : Math.min(before(p), -cut(p)));
  const fields = how === 'angle' ? { angle } : { distance2: b };
  return {
    name: `bevel by ${how}${flip ? ' flipped' : ''}`,
    records: [{ id, type: 'chamfer', body: 'a', edges: [[0, -d / 2, h]], distance: a, flip, ...fields }],
    solid,
  };
};

/**
 * In each maker the records and the solid come from the same random sizes but by separate ways.
 * Whoever changes a size, a place or a direction in one must follow it in the other.
 */
export const SELDOM: Record<string, Maker> = {
  picked,
  spoke,
  piped,
  routed,
  thick,
  parted,
  onRound,
  around,
  stepped,
  bevelled,
};
