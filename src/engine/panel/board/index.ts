// Panelboard schedules. Loads are in volt-amperes.
export * from './drawing';
export * from './loads';
export * from './model';
