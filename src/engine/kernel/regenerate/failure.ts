// What a user and a developer read when a feature fails.
import { kernelFailure } from '../occt';

const KERNEL_TEXTS: Record<string, string> = {
  fillet: 'The fillet does not fit on these edges — try a smaller radius',
  chamfer: 'The chamfer does not fit on these edges — try a smaller distance',
  thicken: 'No wall could be made on this surface — try another thickness, or the other side',
  shell: 'The shell could not be made — try a thinner wall, or a wall thinner than the smallest fillet',
  thread: 'The thread could not be cut into this face — try another pitch or length',
};
const ANY_KERNEL_TEXT = 'The geometry could not be built — check the profile, path or selection';

export const kernelText = (type: string): string =>
  Object.hasOwn(KERNEL_TEXTS, type) ? KERNEL_TEXTS[type] : ANY_KERNEL_TEXT;

export function describeFailure(error: unknown, type: string): { text: string; raw: string } {
  const fromKernel = kernelFailure(error);
  const message = fromKernel ?? ((error as Error)?.message || String(error));
  // Features speak to the user in plain errors. Other kinds are slips of the program, told in words
  // that help nobody but its developers.
  const isSlip = error instanceof Error && error.constructor !== Error;
  const text = fromKernel !== null || isSlip || message.includes('Exception') ? kernelText(type) : message;
  const stack = (error as Error)?.stack?.split('\n').slice(1, 6).join('\n');
  return { text, raw: stack ? `${message}\n${stack}` : message };
}
