// For tests and benchmarks: `beforeAll(loadKernel)`.
import { initKernel } from './kernel';

export const loadKernel = (): Promise<void> => initKernel();
