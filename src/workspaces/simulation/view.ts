// The one place that decides what the workspace shows: the setup or the results of the active study.
import { drawBrowser } from '../../app/document/hooks';
import { setTabs } from '../../app/shell/toolbar/toolbar';
import { A } from '../../app/state';
import { clearGlyphs, drawGlyphs } from './glyphs';
import { kindOf } from './kind-table';
import { modelChanged } from './model';
import { simStopAnim } from './results/animation';
import { drawResults, hideResults } from './results/draw';
import { stopProbing } from './results/probe';
import { stage } from './stage';
import { isGenerative, simResults, simStudy } from './state';

/** For types of study that draw things of their own. They also run on leaving, when `stage.open` is false. */
export const afterScene: (() => void)[] = [];

export const setupTab = (): string => (isGenerative() ? 'DEFINE' : 'SETUP');
const resultsTab = (): string => (isGenerative() ? 'EXPLORE' : 'RESULTS');

export function drawScene(): void {
  const study = simStudy();
  const solved = stage.open && A.sim.showing && study?.results;
  // While a dialog tries another shape, the colours would be those of the old one.
  const showing = solved && !modelChanged(solved.model) && solved;
  clearGlyphs();
  // Outcomes of a generative study are no field on the bodies.
  if (showing && !isGenerative()) drawResults(showing, kindOf(study));
  else {
    simStopAnim();
    stopProbing();
    hideResults();
    if (stage.open && study && !showing) drawGlyphs(study);
  }
  for (const draw of afterScene) draw();
}

function show(showing: boolean, tab: string): void {
  A.sim.showing = showing;
  A.tabs.simulation = tab;
  if (!stage.open) return;
  setTabs('model');
  drawBrowser();
  drawScene();
}

export const showSetup = (): void => show(false, setupTab());
export const showResults = (): void => (simResults() ? show(true, resultsTab()) : showSetup());

/** After a change that may have taken the results away. */
export const refresh = (): void => (A.sim.showing ? showResults() : showSetup());
