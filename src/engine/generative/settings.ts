// What a generative study asks for.
import { isNumber, isText } from '../../base/checks';

export const METHODS = {
  unrestricted: 'Unrestricted',
  additive: 'Additive (3D printing)',
  milling: '3-axis milling',
  cutting: '2D cutting',
};
export type Method = keyof typeof METHODS;

export const METHOD_NOTES: Record<Method, string> = {
  unrestricted: 'Any shape the loads ask for.',
  additive: 'Prints standing up (Z up) without supports: no overhang flatter than about 45°.',
  milling: 'Cut from the top with a 3-axis mill: no material hanging over empty space below it.',
  cutting: 'Laser, waterjet or plasma: the same outline all the way through Z.',
};

export const OBJECTIVES = {
  stiff: 'Maximize stiffness (keep a set mass)',
  mass: 'Minimize mass (reach a safety factor)',
};

export interface GenerativeSettings {
  /** Body keys: what must stay, and what the shape keeps out of. */
  preserve: string[];
  obstacles: string[];
  /** mm around the preserve bodies. */
  margin: number;
  objective: keyof typeof OBJECTIVES;
  /** Of the design space, for "stiff". */
  massPct: number;
  sf: number;
  methods: Method[];
  materials: string[];
  /** The thinnest member in mm; 0 lets the filter choose. */
  minSize: number;
  /** The most passes of one optimisation; only scripts set it. */
  iterations?: number;
}

declare module '../fem/study/types' {
  interface SimulationStudy {
    gen?: GenerativeSettings;
  }
}

export const DEFAULTS: GenerativeSettings = {
  preserve: [],
  obstacles: [],
  margin: 10,
  objective: 'mass',
  massPct: 30,
  sf: 2,
  methods: ['unrestricted', 'additive'],
  materials: ['Aluminum', 'Steel'],
  minSize: 0,
};

/** From a file or a script: what is missing, or of the wrong kind, takes its default. */
export function settingsFrom(
  given?: Partial<Record<keyof GenerativeSettings, unknown>> | null,
): GenerativeSettings {
  const number = (key: 'margin' | 'massPct' | 'sf' | 'minSize') =>
    isNumber(given?.[key]) ? (given![key] as number) : DEFAULTS[key];
  const list = (key: 'preserve' | 'obstacles' | 'methods' | 'materials'): string[] => {
    const found = given?.[key] ?? DEFAULTS[key];
    return [...new Set([found].flat().filter(isText) as string[])];
  };
  const iterations = Math.round(Number(given?.iterations));
  return {
    ...{ preserve: list('preserve'), obstacles: list('obstacles'), margin: Math.max(0, number('margin')) },
    objective: given?.objective === 'stiff' ? 'stiff' : 'mass',
    ...{ massPct: number('massPct') || DEFAULTS.massPct, sf: Math.max(1, number('sf') || DEFAULTS.sf) },
    methods: list('methods').filter((key): key is Method => Object.hasOwn(METHODS, key)),
    ...{ materials: list('materials'), minSize: Math.max(0, number('minSize')) },
    ...(iterations > 0 && iterations < Infinity && { iterations }),
  };
}
