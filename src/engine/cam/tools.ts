// The kinds of tool, and their shapes.
import { toRadians } from '../../base/numbers';
import type { ToolKind } from './tool-kinds';
import type { CamOperation, CamTool } from './types';

// biome-ignore format: a table
export const HOLDERS = {
  '': 'None chosen', er16: 'ER16 collet chuck', er20: 'ER20 collet chuck', er32: 'ER32 collet chuck',
  shrink: 'Shrink-fit holder', hydraulic: 'Hydraulic chuck', weldon: 'Side-lock (Weldon) holder',
  arbor: 'Shell mill arbor', drillchuck: 'Drill chuck', tapping: 'Tapping head', turret: 'Lathe turret station',
};

export const BEAM_TOOLS: ToolKind[] = ['laser', 'waterjet', 'plasma'];
/** With their usual point angles. */
export const POINTED: Partial<Record<ToolKind, number>> = { drill: 118, spot: 90, center: 60, csink: 90 };

export const toolRadius = (tool: CamTool): number => tool.dia / 2;

/** It starts where the tool's length ends. */
export const holderRadius = (tool: CamTool): number => Math.max(2.5 * toolRadius(tool), 10);

export function tipHeight(tool: CamTool): number {
  const usual = POINTED[tool.type];
  return usual ? toolRadius(tool) / Math.tan(toRadians((tool.tipAngle || usual) / 2)) : 0;
}

/** An operation whose tool has left the library takes the first. */
export const toolOf = (op: CamOperation, tools: CamTool[]): CamTool | undefined =>
  tools.find(({ id }) => id === op.tool) ?? tools[0];

export const speedsOf = ({ rpm, feed, plunge }: CamTool) => ({ rpm, feed, plunge });

/** As a machine of that top speed runs them: at the old feed, a slower spindle would take thicker chips. */
export function heldTo(top: number | undefined, { rpm, feed, plunge }: ReturnType<typeof speedsOf>) {
  if (!top || rpm <= top) return { rpm, feed, plunge };
  return { rpm: top, feed: (feed * top) / rpm, plunge: (plunge * top) / rpm };
}

/** Those of an operation; what it does not say is the tool's. */
export const speedsFor = (op: CamOperation, tool: CamTool | undefined) => ({
  rpm: op.rpm || tool?.rpm || 0,
  feed: op.feed || tool?.feed || 0,
  plunge: op.plunge || tool?.plunge || 0,
});

/** The underside of an end mill: flat in the middle, rounded by `corner` at the rim. */
export interface MillShape {
  radius: number;
  corner: number;
}

export function millShape(tool: CamTool): MillShape {
  const radius = toolRadius(tool);
  const corner = tool.type === 'ball' ? radius : tool.type === 'bull' ? tool.cornerR : 0;
  return { radius, corner: Math.max(0, Math.min(radius, corner)) };
}

/** How far the underside lies above the tip, at a distance from the axis. */
export function riseAt({ radius, corner }: MillShape, distance: number): number {
  const out = distance - radius + corner;
  return out <= 0 ? 0 : corner - Math.sqrt(Math.max(0, corner * corner - out * out));
}
