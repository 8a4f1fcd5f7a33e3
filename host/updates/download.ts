// One address as bytes, with patience for a line that drops.
import { setTimeout as pause } from 'node:timers/promises';

const BETWEEN_TRIES_MS = 1500;

export async function fetchBuf(address: string, tries = 3, msPerTry = 20_000): Promise<Uint8Array> {
  for (let left = tries - 1; ; left--) {
    try {
      return await fetchOnce(address, msPerTry);
    } catch (error) {
      if (left <= 0) throw error;
      await pause(BETWEEN_TRIES_MS);
    }
  }
}

async function fetchOnce(address: string, ms: number): Promise<Uint8Array> {
  const signal = AbortSignal.timeout(ms);
  try {
    const response = await fetch(address, { signal, headers: { 'cache-control': 'no-cache' } });
    if (!response.ok) throw new Error(`HTTP ${response.status} for ${address}`);
    return new Uint8Array(await response.arrayBuffer());
  } catch (error) {
    // A refused connection says no more than "fetch failed".
    if (signal.aborted || error instanceof TypeError)
      throw new Error(`no answer from ${address}`, { cause: error });
    throw error;
  }
}
