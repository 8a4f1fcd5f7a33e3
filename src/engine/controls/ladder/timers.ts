// Timers, counters, the sequencer and their reset. Time is what the scan hands in, never the clock.
import { entryOf, type PlcSimState, type StateRecord } from '../tags/state';
import type { LadderDevice } from '../types';
import { presetOf } from './instructions';

/** `place` tells apart what has one tag: two toggle coils of one lamp each watch their own rung. */
export type Action = (e: LadderDevice, on: boolean, st: PlcSimState, dt: number, place?: string) => void;

function timerOf(e: LadderDevice, st: PlcSimState, least = 0): StateRecord {
  const timer = entryOf(st.timers, e.tag, () => ({ pre: 0, acc: 0, en: false, tt: false, dn: false }));
  timer.pre = Math.max(least, presetOf(e));
  return timer;
}

const counted = (timer: StateRecord, dt: number) => Math.min(timer.pre, timer.acc + dt);

const counter =
  (memory: 'cu' | 'cd', by: number, wrapped: 'ov' | 'un'): Action =>
  (e, on, st) => {
    const c = entryOf(st.counters, e.tag, () => ({
      pre: 0,
      acc: 0,
      cu: false,
      cd: false,
      dn: false,
      ov: false,
      un: false,
    }));
    c.pre = presetOf(e);
    if (on && !c[memory]) {
      c.acc += by;
      if (c.acc >= 2 ** 31 || c.acc < -(2 ** 31)) {
        c.acc = by > 0 ? -(2 ** 31) : 2 ** 31 - 1;
        c[wrapped] = true;
      }
    }
    c[memory] = on;
    c.dn = c.acc >= c.pre;
  };

export const TIMING: Record<string, Action> = {
  tcoil(e, on, st, dt) {
    const t = timerOf(e, st);
    t.en = on;
    t.acc = on ? counted(t, dt) : 0;
    t.dn = on && t.acc >= t.pre;
    t.tt = on && !t.dn;
    st.bits.set(e.tag, on);
  },
  tof(e, on, st, dt) {
    const t = timerOf(e, st);
    t.en = on;
    if (on) Object.assign(t, { acc: 0, dn: true, tt: false });
    else if (t.dn) {
      t.acc = counted(t, dt);
      t.dn = t.tt = t.acc < t.pre;
    }
  },
  rto(e, on, st, dt) {
    const t = timerOf(e, st);
    t.en = on;
    if (on) t.acc = counted(t, dt);
    t.dn = t.acc >= t.pre;
    t.tt = on && !t.dn;
  },
  tp(e, on, st, dt) {
    const t = timerOf(e, st);
    if (t.tt) {
      t.acc = counted(t, dt);
      t.tt = t.acc < t.pre;
    } else if (on && !t.en) Object.assign(t, { tt: true, acc: 0 });
    t.en = on;
    t.dn = !t.tt && on && t.acc >= t.pre;
    if (!on && !t.tt) t.acc = 0;
    st.bits.set(e.tag, !!t.tt);
  },
  fls(e, on, st, dt) {
    const t = timerOf(e, st, 1);
    t.en = on;
    t.acc = on ? t.acc + dt : 0;
    t.tt = on && Math.floor(t.acc / t.pre) % 2 === 0;
    t.dn = on && !t.tt;
    st.bits.set(e.tag, t.tt);
  },
  ctu: counter('cu', 1, 'ov'),
  ctd: counter('cd', -1, 'un'),
  res({ tag }, on, st) {
    if (!on) return;
    const [t, c] = [st.timers.get(tag), st.counters.get(tag)];
    if (t) Object.assign(t, { acc: 0, en: false, tt: false, dn: false });
    if (c)
      Object.assign(c, {
        acc: 0,
        pos: 0,
        cu: false,
        cd: false,
        dn: false,
        ov: false,
        un: false,
        em: true,
        ul: false,
      });
  },
  sqo(e, on, st) {
    const s = entryOf(st.counters, e.tag, () => ({ pre: 0, acc: 0, pos: 0, dn: false, en: false }));
    s.pre = Math.max(1, presetOf(e));
    s.pos ??= 0;
    if (on && !s.en) s.pos = s.pos >= s.pre ? 1 : s.pos + 1;
    Object.assign(s, { acc: s.pos, en: on, dn: s.pos >= s.pre });
  },
};
