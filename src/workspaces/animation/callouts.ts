// Labels that are pinned to bodies and follow them over the view.
import { html, render } from 'lit-html';
import { displayedBody } from '../../app/display/displayed-body';
import { A } from '../../app/state';
import { m4Pt } from '../../base/vec';
import type { CalloutAction } from '../../engine/storyboard/types';
import { projector } from '../../viewer';

/**
 * The layer stands in the page exactly while the last list held a callout. Both it and
 * stopFollowing are made and dropped together in showCallouts.
 */
let layer: HTMLElement | undefined;
let callouts: CalloutAction[] = [];
let stopFollowing: (() => void) | undefined;

/**
 * Going from one filled list to another keeps the layer and the subscription, so place is not
 * registered twice.
 */
export function showCallouts(list: CalloutAction[]): void {
  callouts = list;
  if (list.length && !layer) {
    layer = Object.assign(document.createElement('div'), { className: 'callouts' });
    A.viewer.container.append(layer);
    // The pins are projected again after a drawing, since a turned camera or a moved body shifts
    // them on the screen.
    stopFollowing = A.viewer.on('drawn', place);
  } else if (!list.length) {
    stopFollowing?.();
    layer?.remove();
    layer = stopFollowing = undefined;
  }
  place();
}

/**
 * The stored point belongs to the body at its home place. When the storyboard has carried the
 * first body away, its matrix is applied before the projection.
 */
function pinOf({ at, bodies }: CalloutAction) {
  const away = displayedBody(bodies[0])?.away;
  return projector(A.viewer)(...(away ? m4Pt(away, at) : at));
}

function place(): void {
  const label = (callout: CalloutAction) => {
    const [x, y] = pinOf(callout);
    return html`<div class="callout" style=${`left:${x}px;top:${y}px`}><span>${callout.text}</span></div>`;
  };
  if (layer) render(callouts.map(label), layer);
}

/** The labels as they lie on the view, for a video. */
export function paintCallouts(g: CanvasRenderingContext2D): void {
  // Labels are put in place first, because the rectangles read below come from the page and would
  // otherwise be those of the previous placing.
  place();
  const view = A.viewer.renderer.domElement.getBoundingClientRect();
  // The spans come in the order in which place rendered the callouts, so the index finds the
  // callout of a label.
  layer?.querySelectorAll('span').forEach((label, i) => {
    const { color, backgroundColor, borderColor, fontSize, fontFamily } = getComputedStyle(label);
    const { left, top, width, height } = label.getBoundingClientRect();
    const [x, y] = [left - view.left, top - view.top];
    const [pinX, pinY] = pinOf(callouts[i]);
    Object.assign(g, {
      strokeStyle: borderColor,
      fillStyle: borderColor,
      textAlign: 'center',
      textBaseline: 'middle',
    });
    // Two half circles of radius 3 around the pin, beginning at its left edge.
    g.fill(new Path2D(`M${pinX - 3} ${pinY}a3 3 0 1 0 6 0a3 3 0 1 0 -6 0`));
    // The line runs from the pin to the lower left corner of the label.
    g.stroke(new Path2D(`M${pinX} ${pinY}L${x} ${y + height}`));
    g.fillStyle = backgroundColor;
    g.fillRect(x, y, width, height);
    g.strokeRect(x, y, width, height);
    Object.assign(g, { fillStyle: color, font: `${fontSize} ${fontFamily}` });
    g.fillText(callouts[i].text, x + width / 2, y + height / 2);
  });
}
