// What a user and a developer read when a feature fails.
import { kernelFailure } from '../occt';

const KERNEL_TEXTS: Record<string, string> = {
  fillet: 'The fillet does not fit on these edges — try a smaller radius',
  chamfer: 'The chamfer does not fit on these edges — try a smaller distance',
  shell: 'The shell could not be made — try a thinner wall, or a wall thinner than the smallest fillet',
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
