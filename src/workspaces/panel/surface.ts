// The element that covers the 3D view. Drawing changes only what differs, so the caret stays where it is.
import { html, render } from 'lit-html';
import { unsafeHTML } from 'lit-html/directives/unsafe-html.js';
import { drawBrowser } from '../../app/document/hooks';
import { A } from '../../app/state';
import { boardSVG, checks } from '../../engine/panel/board';
import { keepFromModel } from '../../ui/sheet-view';
import { endTyping, onBoxKey } from './boxes';
import { current, drawPanel } from './panels';
import { particulars, schedule, typedIn } from './schedule';
import { summary } from './summary';

let root: HTMLElement | null = null;

function draw(): void {
  if (!root || root.hidden) return;
  const panel = current();
  const findings = checks(panel);
  const main =
    A.tabs.panel === 'LAYOUT'
      ? html`<section class="plate face">${unsafeHTML(boardSVG(panel))}</section>`
      : html`<div class="cards">${particulars(panel)}${schedule(panel, findings)}</div>`;
  render(html`${main}${summary(panel, findings)}`, root);
}

drawPanel.fill(() => {
  endTyping();
  typedIn.clear();
  draw();
});

function made(): HTMLElement {
  const element = Object.assign(document.createElement('div'), { id: 'panelws', className: 'scroll' });
  element.addEventListener('input', ({ target }) => target instanceof HTMLInputElement && draw());
  element.addEventListener('focusout', ({ target }) => {
    if (!(target instanceof HTMLInputElement)) return;
    endTyping();
    // A box also loses the focus when a drawing that is under way removes it.
    queueMicrotask(() => {
      draw();
      drawBrowser();
    });
  });
  element.addEventListener('keydown', onBoxKey);
  keepFromModel(element, 'pointerup');
  return document.getElementById('view')!.appendChild(element);
}

export function showSurface(shown: boolean): void {
  root ??= made();
  root.hidden = !shown;
  drawPanel();
}
