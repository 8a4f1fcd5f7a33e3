export { buildIfStale as setup } from '../build.js';
