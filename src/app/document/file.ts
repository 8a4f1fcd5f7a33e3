// The design as one text, and back. A text is checked before the open design goes, and when the
// new one cannot be put in place, the old one comes back.
import { designName, fileName } from '../../base/file-names';
import { crumb } from '../../ui/errlog';
import { provided } from '../shell/actions';
import { user } from '../shell/user';
import { A } from '../state';
import { designChanged, dropCommand, dropSketch, noteRecent, openSketch, shareAttach } from './hooks';
import { random36, reserveIds } from './ids';
import { documentParts } from './parts';
import { rebuild, withoutRebuild } from './rebuild';
import { timelineToSave } from './timeline';
import { updateTitle } from './title';
import type { RevisionStamp } from './types';
import { snapshot, usedSketches } from './undo';

/** Changes with every design that comes into this window. */
export let designSession = newSession();

function newSession(): string {
  return Date.now().toString(36) + random36(6);
}

export function docJSON(): string {
  return JSON.stringify(writeParts(), null, 1);
}

const writeParts = (keys = Object.keys(documentParts)) =>
  Object.fromEntries(keys.map(key => [key, documentParts[key].write()]));

/** The stamp of the next save. The save that uses it puts it into the state. */
export function nextRev(): RevisionStamp {
  const at = Date.now();
  return { id: at.toString(36) + random36(6), n: (A.rev?.n ?? 0) + 1, by: user().name, at };
}

/** Opens a design. Throws a sentence for the user, and then nothing has changed. */
export function loadDoc(text: string, path: string | null = null): void {
  crumb(`open file ${fileName(path) || '(text)'}`);
  const doc = parseDesign(text);
  const goBack = closeDesign();
  try {
    takeParts(doc);
    reserveIds(doc);
    A.docName = designName(path) || String(doc.name ?? '') || 'Untitled';
    A.path = path || null;
    A.history = [];
    A.future = [];
    showDesign();
  } catch (error) {
    goBack();
    throw error;
  }
  A.viewer?.fit();
  provided('renderDataPanel')?.();
  if (path) noteRecent(path);
}

/** Starts an empty design. Undo brings the timeline of the one before back, with the sketch that was open. */
export function newDoc(): void {
  const timeline = timelineToSave();
  closeDesign();
  Object.assign(A, timeline);
  if (A.features.length) snapshot();
  takeParts({});
  A.docName = 'Untitled';
  A.path = null;
  showDesign();
}

export function parseDesign(text: string): Record<string, any> {
  const doc = JSON.parse(text);
  if (doc?.app !== 'Kelderon') throw new Error('Not a Kelderon file');
  const features = doc.features ?? [];
  const whole = (f: any) => typeof f?.id === 'string' && typeof f.type === 'string';
  if (!Array.isArray(features) || !features.every(whole))
    throw new Error('This design file is damaged: its timeline cannot be read');
  return doc;
}

/** Ends what is being edited. The answer puts the design back, with the sketch that was open in it. */
function closeDesign(): () => void {
  const parts = writeParts(Object.keys(documentParts).filter(key => key !== 'thumb'));
  const open = { ...timelineToSave(), dirty: A.dirty || openSketch() !== null };
  const session = designSession;
  withoutRebuild(() => {
    dropSketch();
    dropCommand();
  });
  const state = { ...A, ...open };
  const hidden = Object.fromEntries(Object.entries(A.hidden).map(([kind, keys]) => [kind, [...keys]]));
  return () => {
    takeParts(parts);
    Object.assign(A, state);
    hideOnly(hidden);
    designSession = session;
    rebuild();
  };
}

/** The sets stay the same ones for the life of the page; scripts hold on to them. */
function hideOnly(hidden: Record<string, string[]>): void {
  for (const [kind, keys] of Object.entries(A.hidden)) {
    keys.clear();
    for (const key of hidden[kind] ?? []) keys.add(key);
  }
}

function takeParts(doc: Record<string, any>): void {
  for (const [key, part] of Object.entries(documentParts)) part.read(doc[key] ?? undefined);
}

function showDesign(): void {
  designSession = newSession();
  A.selection = [];
  A.hover = null;
  // As the commands that built on them left them.
  hideOnly(A.autoHideSketch === false ? {} : { sketches: usedSketches(A.features) });
  A.isolated = null;
  A.analyses = [];
  A.sections = [];
  A.drive = {};
  A.flatPattern = null;
  A.configOpen = false;
  A.configMode = false;
  A.dirty = false;
  for (const show of designChanged) show();
  shareAttach();
  rebuild();
  updateTitle();
}
