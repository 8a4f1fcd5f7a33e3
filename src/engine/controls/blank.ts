// Ids, and what a sheet of any kind starts from.

let made = 0;
export const newId = (prefix: string): string => prefix + Date.now().toString(36) + (made++).toString(36);

export const blankSheet = (name: string) => ({
  id: newId('sh'),
  name,
  start: 0,
  rows: 0,
  cells: {},
  links: [],
});
