// The object that a script calls its operations on.
import type { AppState } from '../app/state';
import { capital } from '../base/words';
import type { ScriptHooks } from './hooks';
import { type Kit, makeKit } from './kit';
import { settleChoices } from './choices';
import { onlyLooks } from './looking';
import { idOf, plain } from './plain';
import './operations';
import { refuseNonNumbers, refuseStrangers, settle, settleAll } from './signature';
import { type Given, OPERATIONS, type Operation } from './table';

export interface ScriptApi {
  print(...items: unknown[]): void;
  /** Brings the design up to date. */
  _flush(): void;
  /** False while the script has only asked. */
  _touched(): boolean;
  [operation: string]: any;
}

/** A script that was stopped while it waited may wake up again; after `stop` its calls fail. `begin` comes before its first change. */
export function makeApi(
  A: AppState,
  hooks: ScriptHooks,
  log: string[] = [],
  stop?: AbortSignal,
  begin?: () => void,
): ScriptApi {
  const kit = makeKit(A, hooks, log);
  const api: ScriptApi = { print: kit.print, _flush: kit.flush, _touched: kit.touched, FORM: {} };
  for (const operation of OPERATIONS) {
    const [name, member] = operation.js.split('.');
    const run = (...values: any[]) => {
      stop?.throwIfAborted();
      return call(operation, kit, values, begin);
    };
    if (member) api[name][member] = run;
    else if (!operation.python) api[name] = run;
  }
  // The cage functions work on the very cage that they are given.
  Object.assign(api.FORM, hooks.FORM);
  return api;
}

function call(operation: Operation, kit: Kit, handed: any[], begin?: () => void): unknown {
  const values = handed.map(plain);
  refuseStrangers(operation.signature, values);
  const given = settleAll(operation.signature, values);
  const { idle, fresh, run, feature, signature } = operation;
  const parameter = signature.options.find(option => option.key === idle);
  if (parameter && ![undefined, parameter.default].includes(given[parameter.key]))
    kit.print(`${signature.name}: ${parameter.name} has no effect`);
  if (feature) refuseNonNumbers(signature, given);
  settleChoices(operation, given, kit);
  if (!onlyLooks(operation.js)) begin?.();
  if (fresh) kit.ensure();
  if (run) return run(given, kit);
  if (feature) {
    return make(operation, given, kit);
  }
  return forward(operation, kit, values);
}

function make(operation: Operation, given: Given, kit: Kit): string {
  const { feature: type, name = capital(type!), keep, record, made, hides = [] } = operation;
  const sketches = hides.flatMap(key => {
    given[key] = Array.isArray(given[key]) ? given[key].map(idOf) : idOf(given[key]);
    return given[key] ?? [];
  });
  const kept = Object.fromEntries(keep?.split(' ').map(key => [key, given[key]]) ?? []);
  const { id } = kit.push({ type, name, ...kept, ...record?.(given, kit) });
  made?.(id, given, kit);
  for (const sketch of sketches) if (typeof sketch === 'string') kit.hooks.hidden.sketches.add(sketch);
  return id;
}

/** Hands the call to the service that does the work. */
function forward(
  { via, js, signature: { name, args, hasOptions } }: Operation,
  kit: Kit,
  values: any[],
): unknown {
  const service = kit.service(via ?? js, name);
  const settled = args.map((argument, i) => settle(argument, values[i]));
  return service(...settled, ...(hasOptions ? [values[args.length] ?? {}] : []));
}
