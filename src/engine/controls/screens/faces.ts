// The picture of each kind of widget, offline and live.
import { rect, circle, path, group, stroked, type Attributes } from '../../../base/svg';
import { clamp, toRadians } from '../../../base/numbers';
import { trendTags } from '../lists/screens';
import { alarmsSVG, trendSVG } from './panels';
import { INK, colourOr, lettering, numberText, point, rounded, through } from './pen';
import type { ScreenView } from './view';
import { bearsTag, type HmiWidget, scaleOf, type WidgetType } from './widgets';

/** A widget with what its tag reads; `v` is NaN while there is nothing to read. */
type Shown = HmiWidget & { cx: number; on: boolean; v: number };
/**
 * Pieces of markup in painting order, later ones on top. faceSVG joins them, so an empty string
 * stands for a part that isn't drawn.
 */
type Face = (widget: Shown, view: ScreenView) => string[];

/**
 * Without the default '' a widget that has no text would be captioned 'undefined'. `more` is added
 * directly, so callers bring their own leading space.
 */
const caption = ({ cx, y, h, text: words = '' }: Shown, more = '') =>
  lettering(cx, y + h - 3, words + more, { size: 11 });
const withUnits = ({ units }: Shown, reading: string) => (units ? `${reading} ${units}` : reading);

const reading = (widget: Shown, x: number, y: number, size: number, room: number, anchor?: 'end') =>
  lettering(x, y, withUnits(widget, numberText(widget.v, 1)), {
    size,
    number: true,
    fill: INK.light,
    anchor,
    room,
  });

/** Where a value lies on the widget's scale, from 0 to 1. */
function fraction(widget: Shown, value = widget.v): number {
  const [lo, hi] = scaleOf(widget);
  // Equal limits divide by 1 instead of 0, and the closing `|| 0` turns NaN into 0, so a widget
  // with nothing to read rests at the start of its scale. On a scale from 0 to 200, a value of 50
  // gives 0.25 and one of 300 gives 1.
  return clamp((value - lo) / (hi - lo || 1), 0, 1) || 0;
}

/**
 * The angle is in radians. SVG's y axis points down, so a growing angle turns clockwise on the
 * screen.
 */
const polar = (cx: number, cy: number, r: number, angle: number) => [
  cx + r * Math.cos(angle),
  cy + r * Math.sin(angle),
];

const readout =
  (frame: Attributes, fill: string): Face =>
  (widget, view) => {
    const { x, y, w, cx, tag, dec } = widget;
    const height = widget.h - 19;
    // The text of a tag wins over its number; only where view.text has none is the number written,
    // with `dec` decimals.
    const shown = withUnits(widget, view.text(tag) ?? numberText(view.num(tag), dec));
    // A widget 42 high has a box of 23 and so letters of 14.26; from a box of about 32 on they
    // stay at 20.
    const size = Math.min(20, 0.62 * height);
    return [
      lettering(cx, y + 12, widget.text, { size: 11 }),
      rect([x, y + 17, w, height, 5], frame),
      lettering(cx, y + 17 + height / 2 + 6, shown, { size, number: true, fill, room: w - 6 }),
    ];
  };

const gauge: Face = widget => {
  const { cx, w, h, hi } = widget;
  // The last limit keeps the reading of a wide gauge above its caption.
  const r = Math.max(1, Math.min(w / 2 - 6, h - 34, (h - 23) / 1.55));
  // The arc's top lies 8 below the widget's edge. At the last limit of `r` the reading's baseline,
  // 1.55 r + 8 down, comes to h - 15, which is 12 above that of the caption.
  const cy = widget.y + r + 8;
  // The dial runs clockwise over 1.3 π and is open at the bottom: share 0 lies at 0.85 π (lower
  // left), 0.5 at 1.5 π (straight up) and 1 at 2.15 π (lower right).
  const at = (share: number, radius = r) => polar(cx, cy, radius, (0.85 + 1.3 * share) * Math.PI);
  // The first flag asks for the long way round and must be 1 once the arc spans more than π, which
  // is a share above 1 / 1.3, or about 0.77. With 0 there, a full dial would be drawn as the short
  // arc across the bottom.
  const arc = (from: number, to: number, colour: string) =>
    path(`M${point(at(from))}A${r} ${r} 0 ${+(1.3 * (to - from) > 1)} 1 ${point(at(to))}`, {
      ...stroked(colour, 9),
      ...rounded,
    });
  // Only a numeric `hi` makes a red zone; a blank one gives null. With 80 on a scale from 0 to 100
  // the zone starts at 0.8: a value of 90 turns the arc red, while exactly 80 leaves it green.
  const [f, red] = [fraction(widget), typeof hi === 'number' ? fraction(widget, hi) : null];
  const end = (share: number, value: unknown) =>
    lettering(at(share, r + 2)[0], cy + 0.62 * r + 12, value, { size: 8.5, fill: INK.faint });
  // Track, red zone, value, needle and hub cover each other in this order. A share up to 0.002
  // draws no value arc, since the round caps would make a dot of it.
  return [
    arc(0, 1, INK.dark),
    red === null ? '' : arc(red, 1, '#7a2a2d'),
    f > 0.002 ? arc(0, f, red !== null && f > red ? INK.red : INK.green) : '',
    path(through([cx, cy], at(f, Math.max(0, r - 12))), { ...stroked(INK.light, 2.5), ...rounded }),
    circle(cx, cy, 4.5, { fill: INK.light }),
    end(0, widget.min),
    end(1, widget.max),
    reading(widget, cx, cy + 0.55 * r, 14, 1.6 * r),
    caption(widget),
  ];
};

/**
 * Being a full Record, this table doesn't compile until a new widget type has its face here.
 */
const FACES: Record<WidgetType, Face> = {
  button(widget, view) {
    const { x, w, h, cx } = widget;
    // A button also lights while it is held down, whatever its tag reads, so the operator sees
    // that the press was taken.
    const lit = widget.on || view.pressed === widget.id;
    const y = widget.y + (lit ? 2 : 0);
    const colour = colourOr(widget.color, INK.blue);
    const rim = lit
      ? stroked('#fff', 2.5, colour)
      : { ...stroked('#000', 1.2, colour), 'stroke-opacity': 0.55, opacity: 0.88 };
    // The body is 2 lower than the widget, which leaves room for the lit button to sink by 2
    // without crossing the bottom edge.
    return [
      rect([x, y, w, h - 2, 7], rim),
      rect([x + 3, y + 3, w - 6, (h - 2) / 2 - 3, 5], { fill: '#fff', opacity: lit ? 0.08 : 0.18 }),
      lettering(cx, y + h / 2 + 4, widget.text, {
        size: Math.min(15, 0.36 * h),
        weight: 700,
        fill: '#fff',
        room: w - 8,
      }),
    ];
  },

  lamp(widget) {
    const { cx, on } = widget;
    // The 18 are kept for the caption. widgetSVG hands over at least 30 by 40, which makes the
    // smallest radius 22 / 2 - 3 = 8.
    const r = Math.min(widget.w, widget.h - 18) / 2 - 3;
    const [cy, colour] = [widget.y + r + 3, colourOr(widget.color, INK.green)];
    return [
      on ? circle(cx, cy, r + 4, { ...stroked(colour, 2, 'none'), opacity: 0.35 }) : '',
      circle(cx, cy, r, stroked(INK.well, 2, on ? colour : INK.dark)),
      circle(cx - 0.3 * r, cy - 0.3 * r, 0.28 * r, { fill: '#fff', opacity: on ? 0.55 : 0.15 }),
      caption(widget),
    ];
  },

  sw(widget) {
    const { cx, y, on } = widget;
    // The knob stops 13, the radius of the track's round ends, short of either end: at the full
    // width of 60 it stands 17 to the left or right of the centre.
    const width = Math.min(widget.w - 10, 60);
    return [
      rect([cx - width / 2, y + 8, width, 26, 13], { fill: on ? INK.green : INK.dark }),
      circle(cx + (on ? 1 : -1) * (width / 2 - 13), y + 21, 10, { fill: INK.light }),
      lettering(cx, y + 47, on ? 'ON' : 'OFF', { size: 9.5, weight: 700, fill: on ? INK.green : INK.faint }),
      caption(widget),
    ];
  },

  value: readout(stroked(INK.grey, 1, INK.well), '#5fe07f'),
  entry: readout(stroked(INK.blue, 2, '#f2f4f7'), '#14171c'),
  gauge,

  bar(widget) {
    const [width, height] = [Math.min(widget.w - 16, 46), widget.h - 34];
    const [left, top] = [widget.cx - width / 2, widget.y + 4];
    // The fill keeps 2 clear of the frame at both ends, hence height - 4. It is drawn from top +
    // height - 2 - level, so it grows upwards from the bottom.
    const level = fraction(widget) * (height - 4);
    const ticks = [0.25, 0.5, 0.75].map(share => `M${point([left + width, top + share * height])}h5`);
    return [
      rect([left, top, width, height, 5], stroked(INK.grey, 1.5, INK.well)),
      rect([left + 2, top + height - 2 - level, width - 4, level, 3], {
        fill: colourOr(widget.color, INK.blue),
      }),
      path(ticks.join(''), stroked(INK.faint)),
      reading(widget, widget.cx, top + height + 12, 10.5, widget.w),
      caption(widget),
    ];
  },

  slider(widget) {
    const { x, y, w } = widget;
    // The track starts 8 inside the widget and is w - 16 long. Operator.drag uses the same 8 and
    // 16 to turn the pointer's place into a value, so change both together or the knob leaves the
    // pointer.
    const filled = (w - 16) * fraction(widget);
    return [
      lettering(x + 2, y + 12, widget.text, { size: 11, anchor: 'start', room: w / 2 }),
      reading(widget, x + w - 2, y + 12, 11, w / 2 - 4, 'end'),
      rect([x + 8, y + 29, w - 16, 6, 3], { fill: INK.dark }),
      rect([x + 8, y + 29, filled, 6, 3], { fill: INK.blue }),
      circle(x + 8 + filled, y + 32, 9, stroked(INK.blue, 2.5, INK.light)),
    ];
  },

  motor(widget, view) {
    const { cx, on } = widget;
    const r = Math.max(0, Math.min(widget.w, widget.h - 20) / 2 - 4);
    const [cy, bad] = [widget.y + r + 4, view.bit(widget.fault)];
    // A fault outranks running: it colours the motor red, stops the spokes and replaces ' ON' in
    // the caption.
    const colour = bad ? INK.red : on ? INK.green : INK.grey;
    // `now` is in milliseconds, so a quarter of a degree for each makes one turn in 1440 ms.
    const turn = on && !bad ? (view.now / 4) % 360 : 0;
    const spokes = [0, 120, 240].map(at => through([cx, cy], polar(cx, cy, 0.78 * r, toRadians(at + turn))));
    return [
      circle(cx, cy, r, stroked(colour, 3.5, INK.well)),
      path(spokes.join(''), { ...stroked(colour, 5), ...rounded }),
      circle(cx, cy, 0.2 * r, { fill: colour }),
      caption(widget, bad ? ' FAULT' : on ? ' ON' : ''),
    ];
  },

  valve(widget) {
    const { cx, y, on } = widget;
    const [cy, s, colour] = [y + 26, Math.min(widget.w / 2 - 6, 22), on ? INK.green : INK.grey];
    // One triangle with its tip at the centre; side -1 opens to the left and 1 to the right, and
    // together they make the bow tie of a valve.
    const wing = (side: number) =>
      `${through([cx, cy], [cx + side * s, cy - 0.7 * s], [cx + side * s, cy + 0.7 * s])}Z`;
    return [
      path(through([cx, cy], [cx, cy - s]), stroked(colour, 3)),
      rect([cx - s / 2, cy - s - 7, s, 8, 2], { fill: colour }),
      path(wing(-1) + wing(1), { ...stroked(INK.well, 1.2, colour), ...rounded }),
      lettering(cx, y + widget.h - 16, on ? 'OPEN' : 'CLOSED', {
        size: 9.5,
        weight: 700,
        fill: on ? colour : INK.faint,
      }),
      caption(widget),
    ];
  },

  label(widget) {
    // A size that is blank, zero or not a number becomes 16.
    const [size, fill] = [Number(widget.size) || 16, colourOr(widget.color, INK.light)];
    const baseline = widget.y + 0.82 * Math.min(widget.h, size);
    return [lettering(widget.x, baseline, widget.text, { size, fill, weight: 600, anchor: 'start' })];
  },

  nav: ({ x, y, w, h, cx, text: words = '' }) => [
    rect([x, y, w, h, 6], stroked(INK.grey, 1, INK.dark)),
    lettering(cx, y + h / 2 + 4.5, `${words} ›`, { size: 13, weight: 700, fill: INK.light, room: w - 8 }),
  ],

  alarms: (widget, view) => [alarmsSVG(widget, view)],
  trend: (widget, view) => [
    trendSVG(widget.x, widget.y, widget.w, widget.h, trendTags(widget), widget, view),
  ],
};

/** The least width and height at which the parts of a face keep clear of each other. */
const LEAST: Partial<Record<WidgetType, [w: number, h: number]>> = {
  lamp: [30, 40],
  sw: [50, 62],
  value: [50, 42],
  entry: [50, 42],
  gauge: [110, 110],
  bar: [40, 60],
  slider: [110, 42],
  motor: [40, 50],
  valve: [44, 72],
  alarms: [130, 38],
  trend: [130, 80],
  nav: [20, 20],
};

/** In panel coordinates. A widget that is too small for its face shows it to a smaller scale. */
export function widgetSVG(widget: HmiWidget, view: ScreenView): string {
  const { x, y, w, h, type } = widget;
  // A type that LEAST leaves out, such as a button or a label, is measured against its own size
  // and so isn't scaled.
  const [leastW, leastH] = LEAST[type] ?? [w, h];
  // The tighter direction sets one scale for both, which keeps circles round. A switch of 40 by 30
  // gives 0.8 and 0.48, so it is drawn about 83 by 62 and shrunk to 0.48.
  const scale = Math.min(1, w / leastW, h / leastH);
  if (scale === 1) return faceSVG(widget, view);
  // The face is laid out from the origin because the transform moves it into place; keeping x and
  // y here would shift it twice.
  const face = faceSVG({ ...widget, x: 0, y: 0, w: w / scale, h: h / scale }, view);
  return group({ transform: `translate(${x} ${y}) scale(${scale})` }, face);
}

function faceSVG(widget: HmiWidget, view: ScreenView): string {
  const { x, y, w, tag, type } = widget;
  // NaN makes numberText write a dash and fraction give 0, so offline faces need no case of their
  // own.
  const v = view.live && tag ? view.num(tag) : Number.NaN;
  const shapes = FACES[type]({ ...widget, cx: x + w / 2, on: view.bit(tag), v }, view);
  // Added last, so that it lies on top of the face.
  if (bearsTag(type) && !tag)
    shapes.push(lettering(x + w - 3, y + 9, 'no tag', { size: 8, fill: INK.amber, anchor: 'end' }));
  return group({ 'data-widget': type }, shapes.join(''));
}
