import { expect, test } from 'vitest';
import '../../../workspaces';
import { DESIGN_PANELS, TAB_ORDER } from './design-tabs';
import { toolbarOrder } from './order';

test('the toolbar lists the commands of all workspaces', () => {
  expect(new Set(toolbarOrder()).size).toBeGreaterThanOrEqual(768);
  expect(toolbarOrder().filter(id => !/^\w+$/.test(id))).toEqual([]);
});

test('every tab has panels', () => {
  expect(TAB_ORDER.filter(tab => !DESIGN_PANELS[tab]?.length)).toEqual([]);
});
