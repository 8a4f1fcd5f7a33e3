// The object that a script calls its operations on.
import { scriptChanges } from '../app/script-services';
import type { AppState } from '../app/state';
import { capital } from '../base/words';
import { fileNamed } from './file-named';
import type { ScriptHooks } from './hooks';
import { type Kit, makeKit } from './kit';
import { plain, recordOf } from './plain';
import './operations';
import { readArguments } from './arguments/reading';
import { settle, settleAll } from './arguments/signature';
import { type Given, OPERATIONS, type Operation, touchesFile } from './table';

export interface ScriptApi {
  print(...items: unknown[]): void;
  /** Brings the design up to date. */
  _flush(): void;
  /** False while the script has only asked. */
  _touched(): boolean;
  /** For dictionaries of Python. */
  _record: typeof recordOf;
  [operation: string]: any;
}

/** How a script makes its calls; those that wait, and so have to be named, may ask the user for a file. */
export type During = <T>(call: () => T, waits?: string) => T;

/**
 * A script that was stopped while it waited may wake up again; after `stop` its calls fail. `begin` comes before
 * every change, and tells whether something of the user's has ended for it.
 */
export function makeApi(
  A: AppState,
  hooks: ScriptHooks,
  log: string[] = [],
  stop?: AbortSignal,
  begin = () => false,
  during: During = call => call(),
): ScriptApi {
  const kit = makeKit(A, hooks, log, begin);
  const api: ScriptApi = {
    print: kit.print,
    _flush: kit.flush,
    _touched: kit.touched,
    _record: recordOf,
    FORM: { ...hooks.FORM },
  };
  for (const operation of OPERATIONS) {
    const [name, member] = operation.js.split('.');
    const run = (...values: any[]) => {
      stop?.throwIfAborted();
      return during(
        () => (member ? cageCall : call)(operation, kit, values),
        operation.waits ? name : undefined,
      );
    };
    if (member) api[name][member] = run;
    else if (!operation.python) api[name] = run;
  }
  return api;
}

/** The cage functions work on the very cage that they are given. */
function cageCall({ js, signature }: Operation, kit: Kit, values: any[]): unknown {
  const read = readArguments(js, signature, values.map(plain), kit);
  const work = (kit.hooks.FORM as Given)[js.split('.')[1]];
  // What the function has no default for takes that of the table.
  const needed = signature.args.slice(0, work.length).map((argument, i) => settle(argument, read[i]));
  return work(
    ...needed.map((value, i) => (signature.args[i].key === 'cage' ? values[i] : value)),
    ...read.slice(work.length),
  );
}

function call(operation: Operation, kit: Kit, handed: any[]): unknown {
  const { js, idle, fresh, run, feature, signature } = operation;
  scriptChanges.fill(() => void kit.begin());
  if (fresh) kit.ensure();
  const values = readArguments(js, signature, handed.map(plain), kit, feature ? 'feature' : undefined);
  const given = settleAll(signature, values);
  const without = (typeof idle === 'function' ? idle(given, kit) : idle)?.split(' ');
  for (const { key, name, default: usual } of without ? [...signature.args, ...signature.options] : [])
    if (without!.includes(key) && ![undefined, usual].includes(given[key]))
      kit.print(`${signature.name}: ${name} has no effect`);
  if (feature && !run) return make(operation, given, kit);
  const answer = () => (run ? run(given, kit) : forward(operation, kit, values));
  return touchesFile(operation) ? fileNamed(given.path, answer) : answer();
}

function make(operation: Operation, given: Given, kit: Kit): string {
  const { feature: type, name = capital(type!), keep, record, made, hides = [] } = operation;
  const kept = Object.fromEntries(keep?.split(' ').map(key => [key, given[key]]) ?? []);
  let own = record?.(given, kit);
  // What stood in the design until now may have been the preview of a dialog.
  if (kit.begin()) own = record?.(given, kit);
  const { id } = kit.push({ type, name, ...kept, ...own });
  made?.(id, given, kit);
  const sketches = kit.A.features.filter(f => f.type === 'sketch').map(f => f.id);
  for (const used of hides.flatMap(key => given[key] ?? []))
    if (sketches.includes(used)) kit.hooks.hidden.sketches.add(used);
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
  const answer = service(...settled, ...(hasOptions ? [values[args.length] ?? {}] : []));
  if (answer?.warning) kit.print(`Warning: ${name}: ${answer.warning}`);
  return answer;
}
