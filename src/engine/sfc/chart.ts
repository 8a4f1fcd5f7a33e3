// A chart is a single chain of steps, each with an action and transitions in Structured Text.
import { blankSheet, newId } from '../controls/blank';
import { asWord } from '../controls/tags/names';
import { tagForm } from '../controls/tags/refs';
import type { Problem, SfcSheet, SfcStep, SfcTransition } from '../controls/types';
import { blankComments, parseExpr, parseST, remembering, type StNode } from '../plcst';

export const actionOf = remembering(parseST, 800);
export const conditionOf = remembering(parseExpr, 800);

const step = (name: string, action: string, cond: string): SfcStep => ({
  id: newId('sf'),
  name,
  action,
  trans: [{ cond, to: '' }],
});

export const newSfcSheet = (n = 1): SfcSheet => ({
  ...blankSheet(`SFC ${n}`),
  kind: 'sfc',
  steps: [
    step('IDLE', '', 'START'),
    step('RUN', 'MOTOR := TRUE;', 'RUN.T >= 3000 OR STOP'),
    step('DONE', 'MOTOR := FALSE;', 'NOT START'),
  ],
});

/** What a step's texts parse to, as far as they do. */
export const treesOf = ({ action, trans }: SfcStep): StNode[] => {
  const program = actionOf(action);
  const conditions = trans.map(({ cond }) => conditionOf(cond.trim()));
  return [...(program.ok ? program.ast : []), ...conditions.flatMap(found => (found.ok ? [found.ast] : []))];
};

/** What program texts call a step. */
export const stepName = (step: SfcStep): string => tagForm(step.name);

export function newStep(sheet: SfcSheet): SfcStep {
  const taken = sheet.steps.map(stepName);
  let n = taken.length + 1;
  while (taken.includes(`STEP${n}`)) n++;
  return step(`STEP${n}`, '', 'TRUE');
}

/** The index of the step that a transition of step `i` leads to, or -1. */
export function targetOf({ steps }: SfcSheet, i: number, transition: SfcTransition): number {
  const to = tagForm(transition.to ?? '');
  if (to) return steps.findIndex(step => stepName(step) === to);
  return steps.length ? (i + 1) % steps.length : -1;
}

export function checkSFC(sheet: SfcSheet): Problem[] {
  const problems: Problem[] = [];
  const names = sheet.steps.map(stepName);
  sheet.steps.forEach(({ id, name, action, trans }, i) => {
    const report = (msg: string) => problems.push({ id, msg });
    if (!names[i]) report(`Step ${i + 1} has no name.`);
    else if (names.indexOf(names[i]) < i) report(`Two steps are called ${names[i]}.`);
    const program = actionOf(action);
    if (!program.ok) report(`${name}, action line ${program.line}: ${program.error}`);
    if (!trans.length) report(`${name} has no transition, so the chart can never leave it.`);
    for (const transition of trans) {
      const condition = conditionOf(transition.cond.trim());
      if (!transition.cond.trim()) report(`${name}: a transition has no condition.`);
      else if (!condition.ok) report(`${name}, transition "${transition.cond}": ${condition.error}`);
      if (targetOf(sheet, i, transition) < 0) report(`${name}: there is no step called ${transition.to}.`);
    }
  });
  return problems;
}

/** The steps after one of them was renamed: what asks for it in this chart follows. */
export function renamedStep(steps: SfcStep[], before: string, after: string): SfcStep[] {
  if (!before || !after || before === after) return steps;
  const member = new RegExp(`'[^'\\n]*'|(?<![\\w.])${asWord(before)}(?=\\s*\\.\\s*[TX]\\b)`, 'gi');
  const inText = (text: string) =>
    text.replace(member, found => (found.startsWith("'") ? found : asWord(after)));
  return steps.map(step => ({
    ...step,
    action: inText(step.action),
    trans: step.trans.map(({ cond, to = '' }) => ({
      cond: inText(cond),
      to: tagForm(to) === before ? after : to,
    })),
  }));
}

/** Stands for the firing of a transition in `sfcPseudo`; it is no tag. */
export const FIRED = '__SFC';

/** All that a chart reads and writes, as one program. It is searched for tags, and never run. */
export const sfcPseudo = (sheet: SfcSheet): string =>
  sheet.steps
    .flatMap(({ action, trans }) => [
      action,
      ...trans
        .filter(({ cond }) => cond.trim())
        .map(({ cond }) => `IF ${blankComments(cond)} THEN ${FIRED} := TRUE; END_IF;`),
    ])
    .join('\n');
