// Settings that outlive the page. A store that cannot be used counts as empty.

export function readStore(name: string, prefix = 'kelderon'): string | null {
  try {
    return localStorage.getItem(`${prefix}.${name}`);
  } catch {
    return null;
  }
}

/** False when the store is full or cannot be used. */
export function tryStore(name: string, value: string, prefix = 'kelderon'): boolean {
  try {
    localStorage.setItem(`${prefix}.${name}`, value);
    return true;
  } catch {
    return false;
  }
}

/** A setting that the store refuses holds for this window only. */
export const writeStore = (name: string, value: string): void => void tryStore(name, value);

/** Null for what is missing or damaged. */
export function readJson(name: string): any {
  try {
    return JSON.parse(readStore(name) ?? 'null');
  } catch {
    return null;
  }
}

export function dropStore(name: string): void {
  try {
    localStorage.removeItem(`kelderon.${name}`);
  } catch {
    // Nothing can be read from such a store either.
  }
}
