// Welded frames: standard bars along straight lines, cut to fit each other. Millimetres and degrees.
export { nameBar } from './bar-names';
export * from './cut-list';
export * from './joints';
export * from './members';
export * from './profiles';
export { type BarSeat, seatsOf, type Standing, standingAt } from './standing';
