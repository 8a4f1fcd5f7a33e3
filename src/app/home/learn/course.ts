// The tutorial videos as a course: the index that comes with them, their topics, and what was watched.
import { APP_VERSION } from '../../../base/version';
import { readJson, writeStore } from '../../shell/store';

export interface TutorialEntry {
  /** "b", the number of the video, and a short name. */
  id: string;
  title: string;
  desc: string;
  /** Seconds. */
  duration: number;
  /** File names in the tutorials folder. */
  video: string;
  thumb: string;
}
/**
 * A topic as shown, with its videos in teaching order.
 */
export interface TutorialTopic {
  name: string;
  about: string;
  items: TutorialEntry[];
}

/**
 * Topics and the numbers in them stand in teaching order, which need not be ascending. A number
 * without a video is skipped, and a video whose number is not here goes to More.
 */
const TUT_TOPICS: [name: string, about: string, videos: number[]][] = [
  ['Start here', 'The basics, in order. New to Kelderon? Begin with these.', [1, 2, 3, 4, 5, 6, 8]],
  ['Sketching', 'Dimensions, constraints, smooth curves and parameters.', [22, 47, 55]],
  [
    'Solid modeling',
    'Shaping parts: revolve, sweep, patterns, text and threads.',
    [16, 17, 18, 56, 11, 14, 15, 36, 43],
  ],
  ['Surfaces, form and mesh', 'Free-form shapes, surfaces and repairing meshes.', [12, 40, 46, 13, 30]],
  ['3D printing', 'Projects made to print, and getting parts ready for the printer.', [7, 9, 10, 26, 34]],
  [
    'Assemblies and organizing',
    'Components, joints, fasteners and keeping a design tidy.',
    [25, 45, 27, 39, 51],
  ],
  [
    'Look, measure and render',
    'Materials, measuring, analysis, pictures and animation.',
    [23, 31, 24, 33, 38, 53],
  ],
  ['Drawings and drafting', '2D drawings of your parts, and 2D drafting with DWG.', [28, 32, 44, 58]],
  ['Sheet metal', 'Flanges, bends and flat patterns.', [29, 57]],
  ['Simulation', 'Loads, constraints, reading results and shape optimization.', [35, 41, 50, 59]],
  ['Manufacture (CNC)', 'Milling toolpaths, from 2D to finishing.', [52, 42, 48, 49]],
  ['PLC and control panels', 'Ladder logic, the simulator, motors and panels.', [19, 20, 21, 37]],
  ['Electronics', 'From a schematic to a circuit board.', [54]],
];

export const tutorialFile = (name: string): string => `tutorials/${encodeURIComponent(name)}`;

/**
 * Kept for the session once it holds at least one entry.
 */
let index: TutorialEntry[] = [];

/** Empty when there is none; it is then asked for again the next time. */
export async function loadTutorialIndex(): Promise<TutorialEntry[]> {
  if (index.length) return index;
  // The version in the query keeps a cached index from an earlier release from being used. A
  // failed request and unreadable JSON both end as null.
  const found = await fetch(`${tutorialFile('index.json')}?v=${APP_VERSION}`)
    .then(response => response.json())
    .catch(() => null);
  // Entries without a text id are dropped. A missing desc becomes empty, and a duration that is no
  // number becomes 0, so sums over durations never turn into NaN.
  index = (Array.isArray(found) ? found : [])
    .filter(entry => typeof entry?.id === 'string')
    .map(entry => ({ desc: '', ...entry, duration: Number(entry.duration) || 0 }));
  return index;
}

/**
 * Sorts the list into topics and also returns it flat, in the order it is taught. Empty topics are
 * left out, so each topic returned has at least one video.
 */
export function tutCourse(list: TutorialEntry[]): { topics: TutorialTopic[]; order: TutorialEntry[] } {
  // "b16-b" is filed under 16. When two entries share a number the later one wins, and ids without
  // a number land under NaN, which no topic asks for.
  const byNumber = new Map(list.map(entry => [Number(/^b(\d+)/.exec(entry.id)?.[1]), entry]));
  const taught = TUT_TOPICS.map(([name, about, videos]) => ({
    name,
    about,
    items: videos.flatMap(n => byNumber.get(n) ?? []),
  }));
  // Compares the entries themselves, not their numbers, so one that lost its number to another
  // still shows up under More.
  const taken = new Set(taught.flatMap(topic => topic.items));
  const more = { name: 'More', about: 'Newer videos.', items: list.filter(entry => !taken.has(entry)) };
  const topics = [...taught, more].filter(topic => topic.items.length);
  return { topics, order: topics.flatMap(topic => topic.items) };
}

/**
 * Anything stored that is not a list counts as nothing watched.
 */
export function tutWatched(): string[] {
  const stored = readJson('tutWatched');
  return Array.isArray(stored) ? stored : [];
}

/**
 * The set keeps an id from being stored twice when a video is watched again.
 */
export const tutMarkWatched = (id: string): void =>
  writeStore('tutWatched', JSON.stringify([...new Set([...tutWatched(), id])]));

/**
 * Minutes are not split into hours: 245 gives 4:05, and 3725 gives 62:05.
 */
export const tutDur = (seconds: number): string =>
  `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;

export function totalTime(seconds: number): string {
  // Rounded before the split into hours, so 7190 seconds become 120 minutes and read 2 h 0 min,
  // not 1 h 60 min. The least is 1 minute, even for 0 seconds.
  const minutes = Math.max(1, Math.round(seconds / 60));
  return seconds < 3600 ? `${minutes} min` : `${Math.floor(minutes / 60)} h ${minutes % 60} min`;
}
