// The plain rows of a dialog in few words. What else a row needs is spread over it:
//
//   { ...length('depth', 'Depth'), when: v => !v.through }
import type { Option, SelFilter } from '../types';
import { OPS } from './shared-fields';

export const pickMany = <K extends string>(key: K, label: string, filter: SelFilter, hint: string) =>
  ({ key, type: 'sel', label, filter, hint }) as const;

export const pickOne = <K extends string>(key: K, label: string, filter: SelFilter, hint: string) =>
  ({ ...pickMany(key, label, filter, hint), single: true }) as const;

export const length = <K extends string>(key: K, label: string, step?: number) =>
  ({ key, type: 'number', label, unit: 'mm', step }) as const;

export const angle = <K extends string>(key: K, label: string, step?: number) =>
  ({ key, type: 'number', label, unit: 'deg', step }) as const;

/** A count or a factor. */
export const plain = <K extends string>(key: K, label: string, step?: number) =>
  ({ key, type: 'number', label, unit: '', step }) as const;

export const check = <K extends string>(key: K, label: string) => ({ key, type: 'check', label }) as const;

/** Each option is value, caption and icon. */
export const choice = <K extends string>(key: K, label: string, ...options: Option[]) =>
  ({ key, type: 'select', label, options }) as const;

/** Each option is value, icon and tooltip. */
export const iconRow = <K extends string>(key: K, label: string, ...options: Option[]) =>
  ({ key, type: 'icons', label, options }) as const;

/** A row that is kept and changes nothing: it stands in the dialog's closed group. */
export const idle = <Row extends object>(row: Row) => ({ ...row, idle: true }) as const;

export const info = (text: string) => ({ key: 'info', type: 'info', text }) as const;

/** A heading over the rows that follow. */
export const group = (label: string) => ({ key: `group ${label}`, type: 'group', label }) as const;

export const OPERATION = choice('op', 'Operation', ...OPS);

/** For commands with `chainOpen`: while it is on, one free edge brings its whole loop. */
export const CHAIN = check('chain', 'Chain Selection');
/** For commands that follow connected curves by themselves. */
export const IDLE_CHAIN = idle(CHAIN);
