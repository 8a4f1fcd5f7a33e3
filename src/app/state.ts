// The one state record of a design window. Each folder declares its own slice by merging into
// `AppState` and gives its first values with `addState`, so that this file need not know them:
//
//   declare module '../state' { interface AppState { canvases: Canvas[] } }
//   addState({ canvases: [] });

// biome-ignore lint/suspicious/noEmptyInterface: the slices are merged in
export interface AppState {}

export const A = {} as AppState;

export function addState(slice: Partial<AppState>): void {
  Object.assign(A, slice);
}
