export * from './apply';
export * from './cells';
export * from './crossings';
export * from './cutting-tools';
export * from './find';
export * from './pieces';
export * from './stroke';
export * from './threads';
