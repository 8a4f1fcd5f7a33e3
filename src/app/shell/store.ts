// Settings that outlive the page. A store that cannot be used counts as empty.

export function readStore(name: string): string | null {
  try {
    return localStorage.getItem(`kelderon.${name}`);
  } catch {
    return null;
  }
}

export function writeStore(name: string, value: string): void {
  try {
    localStorage.setItem(`kelderon.${name}`, value);
  } catch {
    // The setting then holds for this window only.
  }
}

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
