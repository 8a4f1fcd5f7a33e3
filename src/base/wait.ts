/**
 * Resolves once `ms` milliseconds have passed; it never rejects.
 */
export const wait = (ms: number) => new Promise<void>(done => setTimeout(done, ms));
