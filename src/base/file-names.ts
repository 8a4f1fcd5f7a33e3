// File names inside paths of any system.

/** The last component of a path. */
export const fileName = (path: string | null | undefined): string => (path ?? '').split(/[\\/]/).pop()!;

/** In small letters, without the point. */
export const extensionOf = (path: string): string => /\.([^./\\]*)$/.exec(path)?.[1].toLowerCase() ?? '';

/** The design's name that a file name stands for. */
export const designName = (path: string | null | undefined): string =>
  fileName(path).replace(/\.(kelderon|json)$/i, '');

/** One path component that every system takes; empty when nothing of the name is left, or only dots. */
export const cleanName = (name: string, instead = '_'): string =>
  name
    // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is taken out
    .replace(/[\\/:*?"<>|\x00-\x1f]+/g, instead)
    .trim()
    .replace(/^\.+$/, '');

export const safeName = (name: string): string => cleanName(name) || 'Untitled';

/** With this ending once, typed or not. */
export const withEnding = (name: string, ending: string): string =>
  name.toLowerCase().endsWith(`.${ending}`) ? name : `${name}.${ending}`;

export const isDesignFile = (path: string | null | undefined): path is string =>
  /\.kelderon$/i.test(path ?? '');
