// The live link to an easyE4, over whatever carries Modbus requests. Times are in milliseconds.
export * from './confirmed';
export * from './link';
export * from './table';
export * from './writer';
