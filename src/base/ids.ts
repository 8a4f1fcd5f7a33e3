/** Random digits and lower-case letters, for ids. */
export const random36 = (length: number): string =>
  Array.from({ length }, () => Math.floor(Math.random() * 36).toString(36)).join('');
