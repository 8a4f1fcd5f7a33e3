// Settings that scripts hand over as records: the scene of rendered pictures, and the options of a study.
import { SURFACES } from '../../engine/fem/fatigue';
import { PLASTICS } from '../../engine/fem/moulding/plastics';
import { DEFAULT_OPTIONS, DIRECTIONS } from '../../engine/fem/study/types';
import { DEFAULTS, METHODS, OBJECTIVES } from '../../engine/generative/settings';
import { ENVIRONMENTS, sceneDefaults } from '../../workspaces/render/state';
import { any, choice, count, flag, type Kind, number, record, several, size, text, upFrom0 } from './kinds';
import { bodies } from './things';

type Kinds = Record<string, Kind>;

/** A setting takes what its usual value is. */
const likeUsual = (usual: object): Kinds =>
  Object.fromEntries(
    Object.entries(usual).map(([key, value]) => [
      key,
      typeof value === 'number' ? any : typeof value === 'boolean' ? flag : text,
    ]),
  );

/**
 * `upFrom0` goes first, so a value that is no number is refused instead of becoming 1. After that
 * 0.5 stays 0.5, while 0 is warned of and answered as 1.
 */
const strength: Kind = {
  says: 'a number above 0; 0 means 1',
  read(value, place) {
    const given = value === '' ? 0 : (upFrom0.read(value, place) as number);
    if (!given) place.kit.print(`Warning: ${place.operation}: ${place.parameter} is 0, so 1 is used instead`);
    return given || 1;
  },
};

/**
 * The entries after the spread replace the ones guessed from the usual values, so the spread has
 * to stay first.
 */
export const SCENE: Kinds = {
  ...likeUsual(sceneDefaults()),
  environment: choice([...ENVIRONMENTS.keys()]),
  background: choice(['environment', 'solid']),
  projection: choice(['perspective', 'orthographic']),
  brightness: strength,
  exposure: strength,
  focal: upFrom0, // 0 leaves the view as it is
};

/** Bodies go by any of their names; a study keeps their keys. */
const bodyKeys: Kind = {
  ...bodies(0),
  // `bodyKey` is handed to `map` bare: it gets no `this`, and receives the index and the list as
  // further arguments.
  read: (value, place) => (bodies(0).read(value, place) as unknown[]).map(place.kit.bodyKey),
};

/**
 * Only wording for the help and for refusals. The record below fills in no usual values, so a
 * setting that is not given stays absent from the answer.
 */
const usualStudy = JSON.stringify({ ...DEFAULT_OPTIONS, ...DEFAULTS });

/**
 * Only the keys of `DEFAULT_OPTIONS` are taken over by themselves; a key of `DEFAULTS` needs its
 * own line here, or it counts as unknown. Bounds such as those of `reliability`, where 0.9 fits
 * and 90 does not, are checked only while `place.makes` is unset, since number kinds otherwise ask
 * just for a finite number. A single method or material becomes a list of one.
 */
export const STUDY_OPTIONS: Kind = record(
  {
    ...likeUsual(DEFAULT_OPTIONS),
    loading: choice(['reversed', 'zerobased', 'ratio']),
    surface: choice(Object.keys(SURFACES)),
    dropDir: choice(DIRECTIONS),
    coolMode: choice(['natural', 'forced']),
    plastic: choice(PLASTICS.map(({ name }) => name)),
    pull: choice(['X', 'Y', 'Z']),
    reliability: number({ above: 0, most: 1 }),
    size,
    scale: size,
    preserve: bodyKeys,
    obstacles: bodyKeys,
    margin: upFrom0,
    objective: choice(Object.keys(OBJECTIVES)),
    massPct: number({ above: 0, most: 100 }),
    sf: size,
    methods: several(choice(Object.keys(METHODS)), 'a list of ways to make it'),
    materials: several(text, 'a list of materials'),
    iterations: count(),
  },
  `settings of the study, at first ${usualStudy}; also size, scale, reliability and iterations`,
);
