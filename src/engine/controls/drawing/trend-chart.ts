// The trend chart: the last minute of simulated time, numbers as lines on one scale and bits as lanes below.
import { line, path, stroked } from '../../../base/svg';
import { TREND_COLORS } from '../screens/panels';
import type { TrendSample } from '../session';
import { centredText, leftText, rightText } from './lettering';

/**
 * Plots recorded samples against time: numbers share one vertical scale, and each bit gets a
 * stepped lane of its own. `trendSVG` first sorts the series into the two kinds, because the
 * number of lanes decides how much height is left for the numbers. The scale then comes from the
 * visible numbers, and both the grid and the lines use it.
 */
const COLOURS = [...TREND_COLORS, '#d14fb0', '#9aa5b1'];
export const MOST_CHARTED = COLOURS.length;
export const chartColour = (i: number): string => COLOURS[i % MOST_CHARTED];
export const CHART_HEIGHT = 144;

const WINDOW_MS = 60_000;
const LANE = 13;
/** The grid takes the colour of the text around it. */
const INK = 'currentColor';

function scaleOf(values: number[]): [low: number, high: number] {
  let [low, high] = values.length ? [Math.min(...values), Math.max(...values)] : [0, 100];
  // A flat series would make the range zero, and `y` divides by it. Values all at 50 become 49 to
  // 51, and the 8% margin makes that 48.84 to 51.16.
  if (high - low < 1e-9) [low, high] = [low - 1, high + 1];
  return [low - 0.08 * (high - low), high + 0.08 * (high - low)];
}

function grid(width: number, h: number, [low, high]: number[]): string[] {
  const rule = (...ends: [number, number, number, number]) =>
    line(...ends, { ...stroked(INK, 1), opacity: 0.2 });
  const across = [0, 1, 2, 3, 4].map(i => {
    const [y, value] = [6 + (h * i) / 4, high - ((high - low) * i) / 4];
    // Subtraction can leave a tiny remainder where the rule stands at zero, so it is shown as 0.
    // `Number` drops the trailing zeros that `toPrecision` adds.
    const shown = Math.abs(value) < 1e-12 * (high - low) ? 0 : Number(value.toPrecision(4));
    return rule(44, y, width - 8, y) + rightText(40, y + 3, String(shown), 9, INK);
  });
  const down = [0, 1, 2, 3, 4, 5, 6].map(k => {
    const x = 44 + ((width - 52) * k) / 6;
    return (
      rule(x, 6, x, 130) +
      (k < 6 ? centredText(x, 141, `${10 * k - 60} s`, 9, INK) : rightText(x, 141, 'now', 9, INK))
    );
  });
  return [...across, ...down];
}

export function trendSVG(
  refs: string[],
  hist: ReadonlyMap<string, TrendSample[]>,
  now: number,
  width: number,
): string {
  const series = refs.map((ref, i) => {
    const all = hist.get(ref) ?? [];
    // The kind is read from the first sample of the whole history, not of the window. A series
    // without samples counts as a number and draws nothing.
    return {
      ref,
      colour: chartColour(i),
      isBit: !!all[0]?.b,
      samples: all.filter(({ t }) => now - t <= WINDOW_MS),
    };
  });
  const [bits, numbers] = [series.filter(({ isBit }) => isBit), series.filter(({ isBit }) => !isBit)];
  // Two bits leave 124 − 26 = 98 for the numbers.
  const h = 124 - LANE * bits.length;
  const [low, high] = scaleOf(numbers.flatMap(({ samples }) => samples.map(({ v }) => v)));
  // The present lies at `width - 8` and a sample 60 s old at 44, in line with the grid.
  const x = (t: number) => (44 + (width - 52) * (1 - (now - t) / WINDOW_MS)).toFixed(1);
  const y = (v: number) => (6 + (h * (high - v)) / (high - low)).toFixed(1);

  const lines = numbers.map(({ samples, colour }) =>
    samples.length < 2
      ? ''
      : path(`M${samples.map(({ t, v }) => `${x(t)} ${y(v)}`).join('L')}`, stroked(colour, 1.7)),
  );
  const lanes = bits.map(({ ref, samples, colour }, k) => {
    const off = 6 + h + 4 + LANE * k + 10;
    // H runs to the new time at the old level and V then jumps, so a bit changes upright, not on a
    // slope.
    const steps = samples.map(({ t, v }, i) => `${i ? 'H' : 'M'}${x(t)}${i ? 'V' : ' '}${v ? off - 8 : off}`);
    return path(steps.join(''), stroked(colour, 1.6)) + leftText(2, off - 1, ref.slice(0, 7), 8, colour);
  });
  return `<g stroke-linejoin="round">${[...grid(width, h, [low, high]), ...lines, ...lanes].join('')}</g>`;
}
