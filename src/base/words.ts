// Small turns of English for messages and captions.

/** "1 hole", "2 holes"; for things whose plural takes an s. */
export const counted = (n: number, thing: string): string => `${n} ${thing}${n === 1 ? '' : 's'}`;

export const capital = (text: string): string => text[0].toUpperCase() + text.slice(1);
