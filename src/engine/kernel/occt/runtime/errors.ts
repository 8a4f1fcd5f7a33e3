// What went wrong inside the kernel, in its own words.
import { oc } from './kernel';
import { TookTooLong } from './patience';

/** A result of the kernel that cannot be right. The user reads the general text for the feature's type. */
export class KernelFailure extends Error {}

/** The kernel's type and text of an exception; null for anything that did not come from the kernel. */
export function kernelFailure(error: unknown): string | null {
  if (error instanceof KernelFailure || error instanceof TookTooLong) return error.message;
  if (error instanceof WebAssembly.Exception) {
    const [type, text] = (oc() as any).getExceptionMessage(error) as [string, string];
    return text ? `${type}: ${text}` : type;
  }
  if (isCrash(error)) return (error as Error).message;
  if (typeof error === 'number') return 'OpenCascade exception #' + error;
  return null;
}

/** A crash leaves the kernel's memory in disorder: what it is asked next may never end. */
export const isCrash = (error: unknown): boolean => error instanceof WebAssembly.RuntimeError;

/** Refused in a preview, which has no time for it. Another way would take as long. */
export class TooMuchForPreview extends Error {}

/** Another way where the first one fails. */
export function orElse<T>(ask: () => T, otherwise: (failure: unknown) => T): T {
  try {
    return ask();
  } catch (failure) {
    if (isCrash(failure) || failure instanceof TooMuchForPreview) throw failure;
    return otherwise(failure);
  }
}

/** Nothing where the kernel cannot answer. */
export const attempt = <T>(ask: () => T): T | undefined => orElse<T | undefined>(ask, () => undefined);
