// Pictures that come out of other people's files.

/** The text, when it is a picture in itself and no address of something else. */
export const safeThumb = (text: unknown): string | null =>
  typeof text === 'string' && /^data:image\/(jpeg|png);base64,/.test(text) ? text : null;
