export * from './chains';
export * from './drawings';
export { fontsReady, initFonts, textOutlines } from './fonts';
export * from './profile';
export * from './queries';
export * from './thin';
export * from './unite';
