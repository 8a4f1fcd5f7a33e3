// What other folders bring to the window's controls.

export interface WindowActions {
  /** Shows the home screen for true, hides it for false, else switches. */
  home(on?: boolean): void;
  closeHome(): void;
  /** Opens for true, closes for false, else switches. */
  dataPanel(open?: boolean): void;
  renderDataPanel(): void;
  dataPickRoot(): void;
  dataNewFolder(): void;
  dataUpload(): void;
  hubLabel(): string;
  assistant(): void;
  /** The window has gone to the home screen, a workspace or a sketch. */
  placeChanged(): void;
  fileMenu(): void;
  timelineStep(step: 'first' | 'prev' | 'play' | 'next' | 'last'): void;
  timelineMenu(x: number, y: number): void;
  whatsNew(): void;
  checkUpdates(): void;
  about(): void;
  preferences(): void;
  currentUser(): { name: string; email: string };
  switchUser(): void;
  scriptsOpen(): boolean;
}

const actions: Partial<WindowActions> = {};

export function provide(more: Partial<WindowActions>): void {
  Object.assign(actions, more);
}

export const provided = <K extends keyof WindowActions>(name: K): WindowActions[K] | undefined =>
  actions[name];
