// What parts of the program do for scripts. Each declares its services and adds them as it loads; an
// editor names them in its `services`:
//
//   declare module '../script-services' { interface ScriptServices { cutList(): Member[] } }
//   addScriptServices({ cutList });

// biome-ignore lint/suspicious/noEmptyInterface: the services are merged in
export interface ScriptServices {}

export const scriptServices: Partial<ScriptServices> = {};

export function addScriptServices(services: Partial<ScriptServices>): void {
  Object.assign(scriptServices, services);
}
