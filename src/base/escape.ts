// Text that goes into markup written as a string: a file, or a drawing that is also printed.

const ESCAPES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

/** Safe between tags, and in an attribute between double quotes. */
export const escapeMarkup = (text: unknown): string => String(text).replace(/[&<>"]/g, c => ESCAPES[c]);

/** For a file that an XML reader takes: it has no way to write control characters, so they become blanks. */
export const escapeXml = (text: string): string => escapeMarkup(text.replace(/\p{Cc}/gu, ' '));
