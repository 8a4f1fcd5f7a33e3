// What a voltage or current source gives: read from its value text, and followed over time.
import { toRadians } from '../../base/numbers';
import { TAU } from '../../base/vec2';
import type { SourceSpec } from './types';
import { parseValue, positive } from './values';

export const steady = (dc: number): SourceSpec => ({ type: 'dc', dc, ac: 0 });

function read(text: string | undefined, otherwise: number): number {
  const value = parseValue(text);
  return Number.isFinite(value) ? value : otherwise;
}

const AC_CLAUSE = /\bac\s+([^\s)]+)/i;
const CALL = /\b(sine?|pulse|square)\s*\(([^)]*)\)/i;
const steadyText = (text: string) => text.replace(AC_CLAUSE, '').replace(/^.*\bdc(?=\s*\S)/i, '');

/** False for a text that says nothing about what the source gives. */
export const isSource = (text: string): boolean =>
  CALL.test(text) || AC_CLAUSE.test(text) || Number.isFinite(parseValue(steadyText(text)));

/** "5", "DC 5 AC 1", "SIN(0 1 1k)", "SQUARE(0 5 1k)", "PULSE(0 5 1m 1u 1u 2m 10m)". */
export function parseSource(text: string): SourceSpec {
  const clause = AC_CLAUSE.exec(text);
  const ac = read(clause?.[1], 0);
  const call = CALL.exec(text);
  if (!call) return { type: 'dc', dc: read(steadyText(text), 0), ac };

  const args = call[2].split(/[\s,]+/).filter(Boolean);
  const arg = (k: number, otherwise: number) => read(args[k], otherwise);
  const dc = arg(0, 0);
  const kind = call[1].toLowerCase();
  if (kind === 'pulse') {
    const [tr, tf] = [3, 4].map(k => positive(arg(k, 0)) ?? 1e-9);
    const [pw, per] = [arg(5, 1e-3), arg(6, 0)].map(time => Math.max(0, time));
    return { type: 'pulse', dc, ac, v1: dc, v2: arg(1, 5), td: arg(2, 0), tr, tf, pw, per };
  }
  const freq = positive(arg(2, 0)) ?? 1000;
  if (kind === 'square') {
    const per = 1 / freq;
    const edge = per / 1000;
    return { type: 'pulse', dc, ac, v1: dc, v2: arg(1, 5), td: 0, tr: edge, tf: edge, pw: per / 2, per };
  }
  const amp = arg(1, 1);
  return { type: 'sin', dc, ac: clause ? ac : amp, off: dc, amp, freq, delay: arg(3, 0), phase: arg(4, 0) };
}

export function sourceAt(src: SourceSpec, t: number): number {
  if (src.type === 'dc') return src.dc;
  if (src.type === 'sin')
    return src.off + src.amp * Math.sin(TAU * src.freq * Math.max(0, t - src.delay) + toRadians(src.phase));
  const { v1, v2, tr, tf, pw, per } = src;
  let x = t - src.td;
  if (x < 0) return v1;
  if (per > 0) x %= per;
  if (x < tr) return v1 + ((v2 - v1) * x) / tr;
  if (x < tr + pw) return v2;
  return x < tr + pw + tf ? v2 + ((v1 - v2) * (x - tr - pw)) / tf : v1;
}

/** The first time after `t` at which the waveform has a kink; Infinity when there is none. */
export function nextCorner(src: SourceSpec, t: number): number {
  if (src.type === 'dc') return Infinity;
  if (src.type === 'sin') return t < src.delay ? src.delay : Infinity;
  const { td, tr, tf, pw, per } = src;
  const begun = per > 0 && t > td ? td + Math.floor((t - td) / per) * per : td;
  const within = [0, tr, tr + pw, tr + pw + tf].find(offset => begun + offset > t) ?? Infinity;
  const corner = begun + Math.min(within, per || Infinity);
  return corner > t ? corner : corner + tr;
}
