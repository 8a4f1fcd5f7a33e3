// Findings and costs of the design's bodies, for their windows and for scripts.
import { visibleBodies } from '../document/visible';
import { roundTo } from '../../base/numbers';
import { checkBody, type DfmIssue } from '../../engine/dfm/check';
import { type CostRow, estimateCost } from '../../engine/dfm/cost';
import { PROCESSES, type ShopRates, shopRates } from '../../engine/dfm/tables';
import { orElse } from '../../engine/kernel/occt';
import type { BodyRecord } from '../../engine/kernel/types';
import { bodyName } from '../document/names';
import { bodyMass } from '../looks/mass';
import { addScriptServices } from '../script-services';
import { A } from '../state';
import { selectedOr } from './shown';

export const dfmTargets = (): BodyRecord[] => selectedOr(visibleBodies());

export const findingsOf = (body: BodyRecord, process: string): DfmIssue[] =>
  orElse(
    () => checkBody(body, process),
    error => [{ level: 'info', text: `Could not check: ${(error as Error).message ?? error}`, faces: [] }],
  );

export const costRows = (bodies: BodyRecord[], process: string, rates: ShopRates): CostRow[] =>
  bodies.map(body => {
    const { material, density } = bodyMass(body);
    return { body: bodyName(body), material, ...estimateCost(body, process, material, density, rates) };
  });

/** A misspelt process would find nothing, and pass for a sound part. */
function known(process: string): string {
  if (Object.hasOwn(PROCESSES, process)) return process;
  throw new Error(`"${process}" is no process — use ${Object.keys(PROCESSES).join(', ')}`);
}

const services = {
  dfmCheck(process?: string) {
    const asked = known(process || 'machining');
    return dfmTargets().map(body => ({
      body: bodyName(body),
      issues: findingsOf(body, asked).map(({ level, text }) => ({ level, text })),
    }));
  },
  costEstimate(asked?: string, qty?: number) {
    const rates = { ...shopRates(A.costRates), qty: qty || 1 };
    return costRows(A.result.bodies, known(asked || 'machining'), rates).map(row => ({
      body: row.body,
      material: row.material,
      process: row.process,
      each: roundTo(row.each, 2),
      lines: row.lines.map(([label, cost]) => [label, roundTo(cost, 2)]),
    }));
  },
};

declare module '../script-services' {
  interface ScriptServices {
    dfmCheck: typeof services.dfmCheck;
    costEstimate: typeof services.costEstimate;
  }
}
addScriptServices(services);
