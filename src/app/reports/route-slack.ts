import { A, addState } from '../state';

declare module '../state' {
  interface AppState {
    /** Per cent that a wire is cut longer than its route. */
    routeSlack: number | null;
  }
}
addState({ routeSlack: null });

export const slack = (): number => A.routeSlack ?? 10;
