// Lists of checks, and of other ways to go. Each entry says what it was made for, and is counted each time that it is asked:
// `npm run bench modeller` prints the counts.

export interface Entry {
  name: string;
  /** The design that it was made for. Try some that are close to it before you take the entry out. */
  for: string;
}

export interface Count extends Entry {
  list: string;
  asked: number;
  /** How often it had an answer: a check that found something, or a way that led somewhere. */
  helped: number;
}

const counts = new Map<string, Count>();

/** What was asked since the last look. */
export function takeCounts(): Count[] {
  const all = [...counts.values()];
  counts.clear();
  return all;
}

/** What `question` gets, counted for that entry. */
export function asked<T>(list: string, entry: Entry, question: () => T): T {
  const count = countOf(list, entry);
  count.asked++;
  const answer = question();
  if (answer) count.helped++;
  return answer;
}

/** What `ask` gets from the first entry that suits and has an answer. */
export function firstOf<E extends Entry, T>(
  list: string,
  entries: readonly E[],
  suits: (entry: E) => boolean,
  ask: (entry: E) => T | false | undefined,
): T | undefined {
  for (const entry of entries) {
    const answer = suits(entry) && asked(list, entry, () => ask(entry));
    if (answer) return answer;
  }
}

function countOf(list: string, entry: Entry): Count {
  const key = `${list}: ${entry.name}`;
  const known = counts.get(key);
  if (known) return known;
  const count = { list, name: entry.name, for: entry.for, asked: 0, helped: 0 };
  counts.set(key, count);
  return count;
}
