import type { DisplayedBody } from '../../viewer/types';
import { A } from '../state';

/** The body as the view shows it; undefined while it is not shown, or there is no view. */
export const displayedBody = (key: string | null | undefined): DisplayedBody | undefined =>
  A.viewer?.bodies.find(body => body.key === key);
