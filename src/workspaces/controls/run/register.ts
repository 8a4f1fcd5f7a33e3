// The commands of the simulator, and the windows that watch it.
import { drawBrowser } from '../../../app/document/hooks';
import { toast } from '../../../ui/messages';
import { addActions, on, ui } from '../core';
import { renderSimBar } from './bar';
import { bench, startTroubleshoot, toggleMeter } from './meter';
import { renderMeter } from './meter-window';
import { letGoOfButton } from './press';
import './run.css';
import { renderTags, toggleTags } from './tags';
import { renderTrend, toggleTrend } from './trend';

on.rendered.push(renderSimBar, renderTags, renderTrend, renderMeter);
on.letGo.push(letGoOfButton);
on.simChanged.push(() => {
  if (!ui.running) bench.meter = bench.ts = null;
});

let wasPaused = false;
on.ticked.push(() => {
  renderSimBar();
  // The tree's mode card says so, whoever paused the run.
  if (wasPaused !== ui.sim!.paused) drawBrowser();
  wasPaused = ui.sim!.paused;
});

// A break on a tag of another design could be neither seen nor taken off.
on.designChanged.push(() => ui.breaks.clear());

const whileRunning = (act: () => void) => () => (ui.running ? act() : toast('Press Run first'));

addActions({ ct_run: () => (ui.running ? ui.stopSim() : ui.startSim()) }, () => ui.running);
addActions({
  ct_pause: whileRunning(() => ui.pauseSim()),
  ct_step() {
    ui.startSim();
    ui.stepSim();
  },
  ct_simreset: whileRunning(() => {
    ui.resetSim();
    toast('Simulator reset: all inputs released, all outputs off');
  }),
  ct_tags: toggleTags,
  ct_trend: toggleTrend,
  ct_meter: toggleMeter,
  ct_trouble: startTroubleshoot,
});
