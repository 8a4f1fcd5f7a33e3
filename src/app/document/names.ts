import type { BodyRecord } from '../../engine/kernel/types';
import { A } from '../state';

/** The name the user gave the body, or the one that it got when it was made. */
export const bodyName = ({ key, name }: Pick<BodyRecord, 'key' | 'name'>): string => A.names[key] || name;
