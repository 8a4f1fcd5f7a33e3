// What parts of the program do for scripts. Each declares its services and adds them as it loads; an
// editor names them in its `services`:
//
//   declare module '../script-services' { interface ScriptServices { cutList(): Member[] } }
//   addScriptServices({ cutList });
//
// A service that changes something first checks all that it is given, and then calls `scriptChanges`.
import { hook } from '../base/hook';

// biome-ignore lint/suspicious/noEmptyInterface: the services are merged in
export interface ScriptServices {}

export const scriptServices: Partial<ScriptServices> = {};

export function addScriptServices(services: Partial<ScriptServices>): void {
  Object.assign(scriptServices, services);
}

/** The script takes its undo step, and what the user has begun ends: a call that is refused must not cost that. */
export const scriptChanges = hook((): void => undefined);
