// The run against real time: a tick every 50 ms scans once, and redraws when there is something new to see.
import type { ControlProject, ControlSheet } from '../../../engine/controls';
import {
  newSession,
  type PlcSimSession,
  scanSession,
  stateSignature,
} from '../../../engine/controls/session';
import { on, tell } from './hooks';
import { kindOf } from './kinds';

const TICK_MS = 50;
/** Time lost to a stalled page is dropped, never caught up. */
const LONGEST_TICK_MS = 250;

export interface RunOwner {
  readonly proj: ControlProject;
  readonly sheet: ControlSheet;
  readonly breaks: ReadonlySet<string>;
  readonly trendOn: boolean;
  redraw(): void;
}

export class Run {
  readonly sim: PlcSimSession = newSession();
  /** Of the last redraw; null asks for one at the next tick. */
  signature: string | null = null;
  private last = performance.now();
  private readonly timer = setInterval(() => this.tick(), TICK_MS);

  constructor(private readonly ui: RunOwner) {}

  end(): void {
    clearInterval(this.timer);
  }

  scanOnce(dtMs: number): void {
    const { sim, ui } = this;
    tell(on.readInputs, sim);
    tell(on.stepMachines, sim, dtMs);
    scanSession(ui.proj, sim, dtMs, ui.breaks);
  }

  tick(): void {
    const { sim, ui } = this;
    const now = performance.now();
    const elapsed = Math.min(now - this.last, LONGEST_TICK_MS);
    this.last = now;
    if (!sim.paused) this.scanOnce(elapsed * sim.speed);

    const { sheet } = ui;
    const kind = kindOf(sheet);
    const clock = ui.trendOn || kind.moves?.(sheet) ? Math.round(sim.st.ms / 100) : 0;
    const signature =
      stateSignature(sim.st) + JSON.stringify([sheet.id, sim.paused, clock, kind.signature?.(sheet)]);
    if (signature === this.signature) kind.tick?.(sheet);
    else {
      ui.redraw();
      this.signature = signature;
    }
    tell(on.ticked);
  }
}
