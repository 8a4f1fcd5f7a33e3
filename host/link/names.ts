// Names that a client gives become names of files.

/** One path component, which never leads out of its folder. `fallback` stands in where no name is given. */
export function cleanName(name: unknown, fallback: string, foreign = /[^\w.-]+/g): string {
  const given = typeof name === 'number' || (typeof name === 'string' && name) ? String(name) : fallback;
  return given.replace(foreign, '_').replace(/^\.{0,2}$/, '_');
}
