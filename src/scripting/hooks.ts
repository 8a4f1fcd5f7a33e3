// What a script can reach of the window besides the timeline. Every member acts on the state as it is
// when the member runs.
import { closeCommand } from '../app/commands';
import { exportAs, screenshotPNG } from '../app/exporters/export-as';
import { newDoc } from '../app/document/file';
import { drawBrowser, drawTimeline } from '../app/document/hooks';
import { rebuild } from '../app/document/rebuild';
import { saveDoc } from '../app/document/save';
import { insertFeature } from '../app/document/timeline';
import { snapshot } from '../app/document/undo';
import { faceItemAtPoint } from '../app/selection';
import { A } from '../app/state';
import type { Vec3 } from '../base/vec';
import { bodyInfo } from '../engine/kernel';

/** Services that come with a workspace or a report: functions, and groups of them such as `cam`. */
const joined: Record<string, any> = {};

export function addScriptServices(services: Record<string, any>): void {
  Object.assign(joined, services);
}

export type ScriptHooks = ReturnType<typeof ownHooks> & Record<string, any>;

export const apiHooks = (): ScriptHooks => ({ ...joined, ...ownHooks() });

const ownHooks = () => ({
  rebuild,
  snapshot,
  newDoc,
  exportAs,
  saveDoc,
  screenshotPNG,
  bodyInfo,
  closeCommand,
  insertFeature: (record: Parameters<typeof insertFeature>[0]) => insertFeature(record),
  hidden: A.hidden,
  /** Draws the panels that rebuilds left as they were while scripts ran. */
  flushPanels(): void {
    if (!A._panelsStale) return;
    A._panelsStale = false;
    drawTimeline();
    drawBrowser();
  },
  exitSketch(): void {
    if (A.mode === 'sketch') A.sketcher.exit(true);
  },
  fit: (): void => A.viewer.fit(),
  setView: (name: string): void => A.viewer.setView(name),
  faceAt(point: Vec3) {
    const item = faceItemAtPoint(point);
    return item && { ...item, comp: A.result.bodies.find(b => b.key === item.body)?.comp ?? null };
  },
});
