// The routes of the design, and the wires of its schematic that they carry.
import type { RouteInfo } from '../../engine/routing';
import { bodyName } from '../document/names';
import { addScriptServices, scriptServices } from '../script-services';
import { A } from '../state';
import { serviceOf, type WireListRow } from '../workspace/services';

/**
 * Gathers the routes from the bodies of the design and the wires from the schematic, for the
 * reports and, through the script services, for scripts. The two sides meet in the wire number,
 * which is given as text.
 */
export interface RouteRow extends Pick<RouteInfo, 'kind' | 'label' | 'length' | 'minBend' | 'bend' | 'fill'> {
  name: string;
  wires: string[];
}

export const routeRows = (): RouteRow[] =>
  A.result.bodies.flatMap(body => {
    // The empty array makes `flatMap` pass over a body that is no route.
    if (!body.route) return [];
    const { kind, label, length, minBend, bend, wires, fill } = body.route;
    return {
      name: bodyName(body),
      kind,
      label,
      length,
      minBend,
      bend,
      wires: wires.map(({ wire }) => wire),
      fill,
    };
  });

declare module '../script-services' {
  interface ScriptServices {
    routeRows(): RouteRow[];
  }
}
addScriptServices({ routeRows });

/** Without it the routes are shown alone. */
export const loadWireList = (): Promise<unknown> =>
  serviceOf('controls', 'wireList').catch(error => console.warn('The wire list was not loaded:', error));

export function schematicWires(): WireListRow[] {
  try {
    // The service is there only once its part of the program has loaded. Until then, and also when
    // it throws, the list is empty, so a report can still show the routes.
    return scriptServices.wireList?.() ?? [];
  } catch (error) {
    console.warn('The wire list could not be made:', error);
    return [];
  }
}

/**
 * Numbers become text before the set compares them, so 7 and "7" count as one. The order of the
 * schematic stays.
 */
export const routeWireNumbers = (): string[] => [
  ...new Set(schematicWires().map(({ wire }) => String(wire))),
];
