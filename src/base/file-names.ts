// File names inside paths of any system.

/** The last component of a path. */
export const fileName = (path: string | null | undefined): string => (path ?? '').split(/[\\/]/).pop()!;

/** The design's name that a file name stands for. */
export const designName = (path: string | null | undefined): string =>
  fileName(path).replace(/\.(kelderon|json)$/i, '');

/** A name that every system takes as one file name. */
export const safeName = (name: string): string =>
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is taken out
  name.replace(/[\\/:*?"<>|\x00-\x1f]/g, '_').trim() || 'Untitled';
