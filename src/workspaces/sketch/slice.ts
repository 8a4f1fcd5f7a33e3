import type { SketchEditor } from './sketch-editor';

/** Cuts away what lies in front of the sketch, so that it can be seen inside a body. */
export function setSlice(s: Pick<SketchEditor, 'plane' | 'v' | 'opt'>, on: boolean): void {
  s.opt.slice = on;
  s.v.setClip(on && s.plane ? { o: s.plane.o, n: s.plane.n } : null);
}
