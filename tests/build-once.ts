import { buildIfStale } from '../tools/build.js';

export const setup = buildIfStale;
