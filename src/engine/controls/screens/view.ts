// What the drawing of a screen may know of a run.
import type { PlcSimSession, TrendSample } from '../session';
import { getBit, getNum, getStr, isStrRef } from '../tags/access';

export interface ScreenView {
  live: boolean;
  /** The id of the button that is held down. */
  pressed: string | null;
  /** Simulated milliseconds. */
  now: number;
  bit(tag?: string): boolean;
  num(tag?: string): number;
  /** Null unless the tag holds a text. */
  text(tag?: string): string | null;
  hist(tag: string): TrendSample[];
  /** How long an alarm has been on, in words. */
  since(tag: string): string;
}

export const OFFLINE: ScreenView = {
  live: false,
  pressed: null,
  now: 0,
  bit: () => false,
  num: () => 0,
  text: () => null,
  hist: () => [],
  since: () => '',
};

export const liveView = (
  { st, hist, alarmAt }: PlcSimSession,
  pressed: string | null = null,
): ScreenView => ({
  live: true,
  pressed,
  now: st.ms,
  bit: tag => getBit(st, tag),
  num: tag => getNum(st, tag),
  text: tag => (isStrRef(st, tag) ? getStr(st, tag) : null),
  hist: tag => hist.get(tag.toUpperCase()) ?? [],
  since(tag) {
    if (!alarmAt.has(tag)) return '';
    const seconds = Math.max(0, Math.round((st.ms - alarmAt.get(tag)!) / 1000));
    return seconds < 60 ? `${seconds} s` : `${Math.floor(seconds / 60)} min`;
  },
});
