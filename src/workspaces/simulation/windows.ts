// What the commands of the workspace share: their preconditions, plain windows, and menus under a button.
import { html } from 'lit-html';
import type { Option } from '../../app/commands/types';
import type { SimulationStudy, StudyResults } from '../../engine/fem/study/types';
import { type MenuItem, openMenu } from '../../ui/menu';
import { toast } from '../../ui/messages';
import { isGenerative, simResults, simStudy } from './state';

export const NO_STUDY = 'Create a study first';
export const NOT_GENERATED = 'Generate first — the outcomes show here';

/** Why there are no fields to show. */
export function noResults(unsolved = 'Solve the study first'): string | null {
  // Null means that the results can be drawn. Missing results are reported first, so an unsolved
  // generative study gets the caller's text and not the hint about outcomes.
  if (!simResults()) return unsolved;
  return isGenerative() ? 'A generative study shows its results in Explore Outcomes' : null;
}

/**
 * Gives back a handler. The study is looked up when the handler runs, so a command set up once
 * works on whichever study is active then.
 */
export const withStudy = (use: (study: SimulationStudy) => unknown) => (): void => {
  const study = simStudy();
  if (study) use(study);
  else toast(NO_STUDY);
};

export const withResults =
  (use: (results: StudyResults, study: SimulationStudy) => unknown, unsolved?: string) => (): void => {
    // The `!` marks below rest on this check: a null refusal means that `simResults()` has just
    // returned something.
    const refusal = noResults(unsolved);
    if (refusal) toast(refusal);
    else use(simResults()!, simStudy()!);
  };

export const bullets = (texts: string[]) => html`<ul>${texts.map(text => html`<li>${text}</li>`)}</ul>`;

/** Names with their values. */
export const facts = (rows: [name: string, value: unknown][]) =>
  html`<table class="table simfacts">${rows.map(([name, value]) => html`<tr><td class="dim">${name}</td><td>${value}</td></tr>`)}</table>`;

export function menuUnder(command: string, items: MenuItem[]): void {
  // A button that is missing or not laid out has no width. The menu then opens from the middle of
  // the window, 120 pixels down, and not in a corner.
  const button = document.querySelector(`#panels .tool[data-id=${command}]`)?.getBoundingClientRect();
  if (button?.width) openMenu(items, button.left, button.bottom + 2);
  else openMenu(items, innerWidth / 2, 120);
}

/**
 * Pairs of value and caption, in the order in which the captions are written.
 */
export const optionsFrom = (captions: Record<string, string>): Option[] => Object.entries(captions);

/**
 * `K` keeps the key as a literal type, so a form built from these fields still knows each field by
 * name.
 */
export const amount = <K extends string>(key: K, label: string, unit: string, step?: number) =>
  ({ key, type: 'number', label, unit, step }) as const;
