// One scan of a chart: the step tags, the active step's action, then its transitions. At most one step a scan.
import { envOf } from '../controls/data/environment';
import { type BaseType, entryOf, type PlcSimState } from '../controls/tags/state';
import type { SfcSheet } from '../controls/types';
import { evalExpr, runST } from '../plcst';
import { actionOf, conditionOf, stepName, targetOf } from './chart';

const STEP_TYPE = new Map<string, BaseType>([
  ['X', 'BOOL'],
  ['T', 'DINT'],
]);

export function scanSFC(sheet: SfcSheet, st: PlcSimState, dtMs: number): undefined {
  if (!sheet.steps.length) return;
  const chart = entryOf(st.sfc, sheet.id, () => ({ at: 0, t: 0 }));
  // A chart that now has fewer steps than its stored position starts again at the first step.
  if (chart.at >= sheet.steps.length) chart.at = chart.t = 0;
  // Written before the action runs, so the action and conditions see X and T as they stood when
  // the scan began. T is 0 in a step's first scan, and a transition taken below shows in the tags
  // one scan later.
  sheet.steps.map(stepName).forEach((name, i) => {
    if (!name) return;
    st.udtT.set(name, STEP_TYPE);
    entryOf(st.udt, name, () => new Map())
      .set('X', i === chart.at)
      .set('T', i === chart.at ? Math.round(chart.t) : 0);
  });
  const step = sheet.steps[chart.at];
  const env = envOf(st, dtMs);
  const fail = (where: string, error: string, line = 1): undefined => {
    st.stErr.set(sheet.id, { line, error, step: step.id });
    st.fault = `${sheet.name}, step ${step.name}${where}: ${error}`;
  };
  const action = actionOf(step.action);
  const run = action.ok ? runST(action.ast, env) : action;
  // A failed action ends the scan here, so the step stays active, no transition is tried and its
  // time stands still.
  if (!run.ok) return fail('', run.error, run.line);
  st.stErr.delete(sheet.id);
  for (const transition of step.trans) {
    // A blank condition counts as FALSE, so its transition is not taken.
    const condition = conditionOf(transition.cond.trim() || 'FALSE');
    if (!condition.ok) return fail(' transition', condition.error);
    if (!evalExpr(condition.ast, env)) continue;
    const target = targetOf(sheet, chart.at, transition);
    if (target < 0) return fail(' transition', `there is no step called ${transition.to}`);
    // The first true transition in list order wins; later ones are not evaluated.
    Object.assign(chart, { at: target, t: 0 });
    return;
  }
  chart.t += dtMs;
}
