// The curves of a transient or a sweep on a canvas. Inks and font come from the canvas's style.
import { inSteps, roundTo } from '../../../base/numbers';
import { isHeld, rangeOf, reading, zeroLevelOf } from '../../../engine/spice/readout';
import type { AcResult, TranResult } from '../../../engine/spice/types';

// biome-ignore format: in the order of the probes
const SIM_COLS = ['#58a6e8', '#f39a3d', '#3aa757', '#e05d6f', '#b07cd8', '#e0c060', '#4fc3c3', '#c0c7d1'];
export const seriesColour = (k: number): string => SIM_COLS[k % SIM_COLS.length];

const WIDTH = 700;
const [LEFT, RIGHT] = [54, WIDTH - 10];

interface Area {
  top: number;
  height: number;
  title: string;
  xs: number[];
  logarithmic?: boolean;
  series: number[][];
  xUnit?: string;
  /** `finer` asks for that many more digits. */
  yLabel(value: number, finer: number): string;
}

function areasOf(result: TranResult | AcResult, probes: string[]): Area[] {
  if (result.type === 'tran') {
    const series = probes.map(node => result.v.get(node)!);
    const yLabel = (volts: number, finer: number) => reading(volts, 'V', 3 + finer);
    return [{ top: 20, height: 260, title: 'Volts', xs: result.t, series, xUnit: 's', yLabel }];
  }
  const part = (key: 'db' | 'ph', unit: string) => ({
    height: 156,
    xs: result.f,
    logarithmic: true,
    series: probes.map(node => (isHeld(result, node) ? [] : result.v.get(node)![key])),
    yLabel: (value: number, finer: number) => roundTo(value, finer).toFixed(finer) + unit,
  });
  return [
    { ...part('db', ' dB'), top: 20, title: `Size, in dB (0 dB = ${zeroLevelOf(result)})` },
    { ...part('ph', '°'), top: 204, title: 'Timing shift, in degrees', xUnit: 'Hz' },
  ];
}

/** With a margin. A line that is flat but for rounding is not blown up into a wave. */
function yRange(series: number[][]): [low: number, high: number] {
  let [low, high] = rangeOf(series);
  if (high - low <= 1e-6 * Math.max(1e-3, Math.abs(low))) [low, high] = [low - 1, high + 1];
  const margin = 0.06 * (high - low);
  return [low - margin, high + margin];
}

function xTicks({ xs, logarithmic }: Area): number[] {
  const [first, last] = [xs[0], xs.at(-1)!];
  if (!logarithmic) return inSteps(5).map(share => first + share * (last - first));
  const [from, to] = [Math.ceil(Math.log10(first) - 1e-9), Math.floor(Math.log10(last) + 1e-9)];
  // A sweep over less than a decade or so would be left without a scale.
  return to > from
    ? inSteps(to - from).map((_, k) => 10 ** (from + k))
    : [first, Math.sqrt(first * last), last];
}

/** The points worth drawing: of all that share half a pixel, the lowest and the highest, so that no spike is lost. */
function thinned(values: number[]): number[] {
  const each = Math.max(1, Math.floor(values.length / (2 * (RIGHT - LEFT))));
  const kept = [0];
  for (let from = 0; from < values.length; from += each) {
    let [low, high] = [from, from];
    for (let k = from; k < Math.min(values.length, from + each); k++) {
      if (values[k] < values[low]) low = k;
      if (values[k] > values[high]) high = k;
    }
    kept.push(Math.min(low, high), Math.max(low, high));
  }
  return [...kept, values.length - 1];
}

function drawArea(pen: CanvasRenderingContext2D, area: Area): void {
  const { top, height, xs, series } = area;
  const bottom = top + height;
  const [low, high] = yRange(series);
  const along = (x: number) => (area.logarithmic ? Math.log10(x / xs[0]) : x - xs[0]);
  const xAt = (x: number) => LEFT + ((RIGHT - LEFT) * along(x)) / (along(xs.at(-1)!) || 1);
  const yAt = (y: number) => bottom - (height * (y - low)) / (high - low);
  const style = getComputedStyle(pen.canvas);
  const rule = (x: number, y: number, w: number, h: number) => {
    pen.fillStyle = style.getPropertyValue('--line');
    pen.fillRect(Math.floor(x), Math.floor(y), w, h);
  };
  const write = (text: string, x: number, y: number, align: CanvasTextAlign, room?: number) => {
    Object.assign(pen, { fillStyle: style.color, textAlign: align, font: `10px ${style.fontFamily}` });
    pen.fillText(text, x, y, room);
  };

  const levels = inSteps(4).map(share => low + share * (high - low));
  const labels = (finer: number) => levels.map(level => area.yLabel(level, finer));
  const finer = [0, 1, 2, 3, 4].find(more => new Set(labels(more)).size === levels.length) ?? 5;
  for (const [k, label] of labels(finer).entries()) {
    rule(LEFT, yAt(levels[k]), RIGHT - LEFT, 1);
    write(label, LEFT - 5, yAt(levels[k]) + 3, 'right', LEFT - 6);
  }
  for (const tick of xTicks(area)) {
    const x = Math.min(RIGHT, xAt(tick));
    rule(x, top, 1, height);
    const align = x > RIGHT - 24 ? 'right' : x < LEFT + 10 ? 'left' : 'center';
    if (area.xUnit) write(reading(tick, area.xUnit), x, bottom + 14, align);
  }
  for (const [k, values] of series.entries()) {
    if (!values.length) continue;
    Object.assign(pen, { strokeStyle: seriesColour(k), lineWidth: 1.4, lineJoin: 'round' });
    pen.beginPath();
    for (const at of thinned(values)) pen.lineTo(xAt(xs[at]), yAt(values[at]));
    pen.stroke();
  }
  // Above the area: inside it, it would cover the pass band of every low-pass.
  write(area.title, LEFT, top - 7, 'left', RIGHT - LEFT);
}

export function drawPlot(canvas: HTMLCanvasElement, result: TranResult | AcResult, probes: string[]): void {
  const height = result.type === 'tran' ? 300 : 380;
  Object.assign(canvas, { width: WIDTH * devicePixelRatio, height: height * devicePixelRatio });
  const pen = canvas.getContext('2d')!;
  pen.scale(devicePixelRatio, devicePixelRatio);
  for (const area of areasOf(result, probes)) drawArea(pen, area);
}
