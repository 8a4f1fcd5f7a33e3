// Text that goes into markup written as a string: a file, or a drawing that is also printed.

const ESCAPES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

/** Safe between tags, and in an attribute between double quotes. */
export const escapeMarkup = (text: unknown): string => String(text).replace(/[&<>"]/g, c => ESCAPES[c]);
