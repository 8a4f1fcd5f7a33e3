// Dark or light: a mark on the page, which the styles, the view and the sketch follow.
import { displayBodies } from '../display/bodies';
import { A } from '../state';
import { readStore, writeStore } from './store';

export const theme = (): 'dark' | 'light' =>
  document.documentElement.dataset.theme === 'light' ? 'light' : 'dark';

const mark = (name: string) => {
  document.documentElement.dataset.theme = name === 'light' ? 'light' : 'dark';
};

export const applyTheme = (): void => mark(readStore('theme') ?? 'dark');

export function setTheme(name: 'dark' | 'light'): void {
  mark(name);
  writeStore('theme', name);
  A.viewer?.setTheme(name);
  A.sketcher?.setTheme?.(name);
  displayBodies();
}
