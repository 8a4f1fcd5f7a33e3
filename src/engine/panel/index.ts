// The electrical design of a controls project: motor circuits, wires, the panel that holds them, and their
// sheets. Sizes follow the NEC. Panelboard schedules are in `board`.
export * from './build/bill';
export * from './build/catalog';
export * from './build/chosen';
export * from './build/heat';
export * from './build/layout';
export * from './build/parts';
export * from './conductors';
export { isDirect } from './feed';
export * from './motors/cables';
export * from './motors/motor';
export * from './motors/rungs';
export * from './motors/sizing';
export * from './ratings';
export * from './sheets/cover';
export { SHEET_W } from './sheets/frame';
export * from './sheets/io';
export * from './sheets/layout';
export * from './sheets/power';
export type { WiringIssue } from './wiring/checks';
export * from './wiring/print';
export * from './wiring/wire-list';
