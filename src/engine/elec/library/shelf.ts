// What of a parts library finds room in a store that can be full.
import type { Device } from '../types';

/**
 * Keeps as many devices as `store` takes, those first that it has already, and answers the others. `store` says
 * whether a list was kept; a refused one leaves what was there.
 */
export function keepWhatFits(
  devices: Device[],
  isKept: (device: Device) => boolean,
  store: (devices: Device[]) => boolean,
): Device[] {
  if (store(devices)) return [];
  const inTurn = [...devices.filter(isKept), ...devices.filter(device => !isKept(device))];
  const first = (count: number) => {
    const chosen = new Set(inTurn.slice(0, count));
    return devices.filter(device => chosen.has(device));
  };
  let [fits, tooMany] = [0, devices.length];
  while (tooMany - fits > 1) {
    const count = (fits + tooMany) >> 1;
    if (store(first(count))) fits = count;
    else tooMany = count;
  }
  return inTurn.slice(fits);
}

/** Settings, materials and scripts lie in the same store, and new ones need a place as well. */
const ROOM_FOR_OTHERS = 300_000;

/** A `store` for `keepWhatFits`. What is there already stays, even in a store without that room. */
export const besideOthers =
  (isKept: (device: Device) => boolean, write: (text: string) => boolean) =>
  (devices: Device[]): boolean => {
    const text = JSON.stringify(devices);
    const hasRoom = devices.every(isKept) || write(text + ' '.repeat(ROOM_FOR_OTHERS));
    return hasRoom && write(text);
  };
