// The six visual styles: how faces and edges of the displayed bodies are drawn.
import type { LineBasicMaterial } from 'three';
import type { DisplayedBody } from './types';
import type { Theme } from './themes';

export interface Styled {
  bodies: DisplayedBody[];
  visualStyle: string;
  /** Set while the view is a photograph. */
  renderCfg: object | null;
  T: Theme;
}

interface Style {
  faces: 'drawn' | 'none' | 'hiding';
  edges: 'none' | 'all' | 'visible';
}

const STYLES: Record<string, Style> = {
  shaded: { faces: 'drawn', edges: 'none' },
  hidden: { faces: 'drawn', edges: 'all' },
  edges: { faces: 'drawn', edges: 'visible' },
  wire: { faces: 'none', edges: 'all' },
  wirehidden: { faces: 'none', edges: 'all' },
  wirevis: { faces: 'hiding', edges: 'visible' }, // unseen, but they hide the edges behind them
};

export function setVisualStyle(v: Styled, id: string): void {
  v.visualStyle = id;
  for (const body of v.bodies) applyVS(v, body);
}

export function applyVS(v: Styled, body: DisplayedBody): void {
  const style = (v.renderCfg ? STYLES.shaded : STYLES[v.visualStyle]) ?? STYLES.edges; // a photograph has faces
  const shown = body.visible !== false;
  const opacity = body.ghost ? 0.35 : (body.look?.opacity ?? 1);
  const drawn = style.faces === 'drawn';
  const seeThrough = !drawn || !!body.ghost || opacity < 1;
  const faces = body._mat;
  if (faces.transparent !== seeThrough) faces.needsUpdate = true;
  faces.transparent = seeThrough;
  faces.opacity = drawn ? opacity : 0;
  faces.depthWrite = style.faces === 'hiding' || !seeThrough;
  body.mesh.visible = shown;
  body.lines.visible = shown && style.edges !== 'none';
  const lines = body.lines.material as LineBasicMaterial;
  lines.depthTest = style.edges === 'visible';
  lines.color.set(drawn ? v.T.edge : v.T.wire);
  // Without faces the shape is in its smooth joints too.
  if (lines.vertexColors !== drawn) lines.needsUpdate = true;
  lines.vertexColors = drawn;
}
