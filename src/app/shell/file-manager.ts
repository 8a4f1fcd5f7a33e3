/** The button that shows a file where it lies. Only Windows calls its file manager Explorer. */
export const SHOW_FILE = /Windows/.test(globalThis.navigator?.userAgent)
  ? 'Show in Explorer'
  : 'Show in folder';
