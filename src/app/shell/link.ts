// Where other programs reach this one. A second copy of the program finds the port taken.

/** Host and port; null while nothing listens. */
export let linkAddress: string | null = null;

export async function findLink(): Promise<void> {
  const address = await globalThis.kelderonHost?.linkAddress();
  linkAddress = address ? new URL(address).host : null;
}

/** Why nothing listens. */
export const noLink = (): string =>
  globalThis.kelderonHost ? 'not listening, since its port is taken' : 'desktop app only';
