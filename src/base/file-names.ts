// File names inside paths of any system.

/** The last component of a path. */
export const fileName = (path: string | null | undefined): string => (path ?? '').split(/[\\/]/).pop()!;

/** The design's name that a file name stands for. */
export const designName = (path: string | null | undefined): string =>
  fileName(path).replace(/\.(kelderon|json)$/i, '');
