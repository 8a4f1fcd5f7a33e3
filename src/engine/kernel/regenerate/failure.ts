// What a user and a developer read when a feature fails.
import { kernelFailure } from '../occt';

const COPIES = 'The copies could not be made one with the body — try another distance between them';
const SPLIT = 'The split could not be made — move what it cuts with a little, or make that larger';
const PLAIN =
  'The solid could not be made one with the body, or cut out of it — move it a little, or change its size';
const RIB = 'The rib could not be built — try another thickness, or a curve with wider bends';

const KERNEL_TEXTS: Record<string, string> = {
  fillet: 'The fillet does not fit on these edges — try a smaller radius',
  chamfer: 'The chamfer does not fit on these edges — try a smaller distance',
  thicken: 'No wall could be made on this surface — try another thickness, or the other side',
  shell: 'The shell could not be made — try a thinner wall, or a wall thinner than the smallest fillet',
  thread: 'The thread could not be cut into this face — try another pitch or length',
  hole: 'The hole could not be cut — try another diameter or depth, or move it a little',
  extrude: 'The profile could not be drawn out — try another distance, or check that its curves do not cross',
  revolve: 'The profile could not be turned — try another angle, or move the axis a little',
  sweep: 'The profile cannot follow the path — try a smaller profile, or a path with wider bends',
  pipe: 'The pipe cannot follow its path — try a smaller diameter, or a path with wider bends',
  coil: 'The coil could not be wound — try a smaller section, or a larger pitch or radius',
  loft: 'No solid runs through these profiles — check that none crosses itself or another one, or put one between them',
  emboss: 'The profile could not be put on this face — try another depth, or move it away from the edges',
  draft: 'The faces cannot be tilted this far — try a smaller angle, or pick the faces beside them as well',
  offsetface:
    'The faces cannot be moved this far — try a shorter distance, or pick the faces beside them as well',
  patch: 'No surface fits between these edges — pick edges that make a closed ring',
  combine: 'The bodies could not be combined — move or turn one of them a little',
  mirror: 'The body could not be made one with its mirror image — move the plane a little',
  pattern: COPIES,
  cpattern: COPIES,
  pathpattern: COPIES,
  splitbody: SPLIT,
  splitface: SPLIT,
  box: PLAIN,
  cylinder: PLAIN,
  sphere: PLAIN,
  torus: PLAIN,
  rib: RIB,
  web: RIB,
};
const ANY_KERNEL_TEXT = 'The geometry could not be built — check the profile, path or selection';

export const kernelText = (type: string): string =>
  Object.hasOwn(KERNEL_TEXTS, type) ? KERNEL_TEXTS[type] : ANY_KERNEL_TEXT;

/** Slips of the program, told in words that help nobody but its developers. Features speak to the user in errors of their own. */
const SLIPS = [TypeError, RangeError, ReferenceError, SyntaxError];

export function describeFailure(error: unknown, type: string): { text: string; raw: string } {
  const fromKernel = kernelFailure(error);
  const message = fromKernel ?? ((error as Error)?.message || String(error));
  const isSlip = SLIPS.some(kind => error instanceof kind);
  const isFromKernel = fromKernel !== null || message.includes('Exception');
  const text = isFromKernel ? kernelText(type) : isSlip ? ANY_KERNEL_TEXT : message;
  const stack = (error as Error)?.stack?.split('\n').slice(1, 6).join('\n');
  return { text, raw: stack ? `${message}\n${stack}` : message };
}
