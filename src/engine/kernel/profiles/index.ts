export * from './chains';
export * from './drawings';
export { noteFollowed } from './followed';
export { FONT_NAMES, fontsReady, initFonts, textOutlines } from './fonts';
export * from './profile';
export * from './queries';
export * from './thin';
export * from './unite';
export { pickRunning, runningAsBefore } from './ways';
