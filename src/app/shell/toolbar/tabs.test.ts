import { expect, test } from 'vitest';
import type { MenuItem } from '../../../ui/menu';
import { SELECTION } from './panels';
import { MFG_TABS, PANELS, TAB_ORDER } from './tabs';

const ids = (items: MenuItem[]): string[] =>
  items.flatMap(item =>
    Array.isArray(item) ? ids(item[1]) : typeof item === 'string' && item !== '-' ? [item] : [],
  );

test('the toolbar lists every command once it exists', () => {
  const rows = Object.values(PANELS).flat();
  const listed = rows.flatMap(([, tools, menu]) => [...tools, ...(menu === SELECTION ? [] : ids(menu))]);
  expect(Object.keys(PANELS)).toHaveLength(30);
  expect(new Set(Object.values(PANELS)).size).toBe(29);
  expect(new Set(listed).size).toBe(768);
  expect(listed.filter(id => !/^\w+$/.test(id))).toEqual([]);
});

test('every tab has panels', () => {
  expect([...TAB_ORDER, ...MFG_TABS].filter(tab => !PANELS[tab]?.length)).toEqual([]);
});
