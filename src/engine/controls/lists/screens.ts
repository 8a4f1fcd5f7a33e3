// The tags that operator screens and machines use.
import { slotsOf, type TagDirection } from '../../machine/parts';
import type { HmiSheet, HmiWidget, MachineSheet } from '../types';

export interface MachineTag {
  name: string;
  kind: 'number' | 'input' | 'bit';
  dir: TagDirection;
  part: string;
}

const KIND_OF = { in: 'input', out: 'bit', num: 'number', nout: 'number' } as const;

export const machineTags = (sheet: MachineSheet): MachineTag[] =>
  sheet.parts.flatMap(part =>
    slotsOf(part).map(({ name, dir }) => ({ name, kind: KIND_OF[dir], dir, part: part.id })),
  );

export interface AlarmItem {
  tag: string;
  text: string;
}

export const alarmItems = (widget: Pick<HmiWidget, 'items'>): AlarmItem[] =>
  (widget.items ?? '').split('\n').flatMap(line => {
    const at = line.indexOf('=');
    const tag = at < 0 ? '' : line.slice(0, at).trim().toUpperCase();
    return tag ? [{ tag, text: line.slice(at + 1).trim() }] : [];
  });

export const trendTags = (widget: Pick<HmiWidget, 'tags'>): string[] =>
  (widget.tags ?? '')
    .split(',')
    .map(tag => tag.trim().toUpperCase())
    .filter(Boolean)
    .slice(0, 6);

const SHOW_A_BIT = ['button', 'lamp', 'sw', 'motor', 'valve'];

export function screenTags(sheet: HmiSheet): { name: string; kind: 'bit' | 'number' }[] {
  const use = (name: string | undefined, isBit: boolean) =>
    name ? [{ name: name.toUpperCase(), kind: isBit ? ('bit' as const) : ('number' as const) }] : [];
  return sheet.widgets.flatMap(widget => {
    if (widget.type === 'alarms') return alarmItems(widget).flatMap(({ tag }) => use(tag, true));
    if (widget.type === 'trend') return trendTags(widget).flatMap(tag => use(tag, false));
    return [...use(widget.tag, SHOW_A_BIT.includes(widget.type)), ...use(widget.fault, true)];
  });
}
