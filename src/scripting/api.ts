// The object that a script calls its operations on.
import type { AppState } from '../app/state';
import type { ScriptHooks } from './hooks';
import { type Kit, makeKit } from './kit';
import { idOf, plain } from './plain';
import './operations';
import { type Signature, settle } from './signature';
import { type Given, OPERATIONS, type Operation } from './table';

export interface ScriptApi {
  print(...items: unknown[]): void;
  /** Brings the design up to date. */
  _flush(): void;
  [operation: string]: any;
}

export function makeApi(A: AppState, hooks: ScriptHooks, log: string[] = []): ScriptApi {
  const kit = makeKit(A, hooks, log);
  const api: ScriptApi = { print: kit.print, _flush: kit.ensure, FORM: { ...hooks.FORM } };
  for (const operation of OPERATIONS) {
    const [name, member] = operation.js.split('.');
    const run = (...values: any[]) => call(operation, kit, values);
    if (member) api[name][member] = run;
    else api[name] = run;
  }
  return api;
}

function call(operation: Operation, kit: Kit, values: any[]): unknown {
  const given = settleAll(operation.signature, values);
  if (operation.fresh) kit.ensure();
  if (operation.run) return operation.run(given, kit);
  if (operation.record) return make(operation, given, kit);
  return forward(operation, kit, values);
}

export function settleAll({ args, options }: Signature, values: any[]): Given {
  const more = values[args.length] ?? {};
  const given: Given = { ...more };
  for (const option of options) given[option.key] = settle(option, more[option.key]);
  args.forEach((argument, i) => {
    given[argument.key] = settle(argument, values[i]);
  });
  return given;
}

function make({ record, hides = [] }: Operation, given: Given, kit: Kit): string {
  const { id } = kit.push(record!(given, kit));
  for (const key of hides)
    for (const sketch of [given[key] ?? []].flat()) kit.hooks.hidden.sketches.add(idOf(sketch));
  return id;
}

/** Hands the call to the service that does the work, once the part of the program that has it is there. */
function forward(
  { via, js, signature: { args, hasOptions } }: Operation,
  { hooks }: Kit,
  values: any[],
): unknown {
  const service = via?.split('.').reduce((from: any, name) => from?.[name], hooks);
  if (!service) throw new Error(`${js} is coming in a later Kelderon update.`);
  const settled = args.map((argument, i) => settle(argument, plain(values[i])));
  return service(...settled, ...(hasOptions ? [plain(values[args.length] ?? {})] : []));
}
