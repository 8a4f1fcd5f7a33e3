// What the label at the pointer asks for, after no click, one click, and more. The last word holds on.

const FIRST = 'Place first point';
const CENTRE = 'Place center point';

const PROMPTS: Record<string, string[]> = {
  line: [FIRST, 'Specify next point'],
  midline: ['Place midpoint', 'Specify end point'],
  rect: [FIRST, 'Specify opposite corner'],
  rect3: [FIRST, 'Specify second point', 'Specify opposite corner'],
  rectc: [FIRST, 'Specify opposite corner'],
  circle: [CENTRE, 'Specify diameter'],
  circle2: [FIRST, 'Specify second point'],
  circle3: [FIRST, 'Specify second point', 'Specify third point'],
  circlet: ['Select first line', 'Select second line', 'Specify diameter'],
  circle3t: ['Select first line', 'Select second line', 'Select third line'],
  arc: ['Place start point', 'Place end point', 'Specify arc'],
  arcc: [CENTRE, 'Place start point', 'Place end point'],
  arct: ['Place start point', 'Place end point', 'Specify arc'],
  polygon: [CENTRE, 'Specify size'],
  polyin: [CENTRE, 'Specify size'],
  polyedge: [FIRST, 'Specify second point'],
  ellipse: [CENTRE, 'Specify major axis', 'Specify minor axis'],
  slot3a: ['Place start point', 'Place end point', 'Specify arc', 'Specify slot width'],
  slotca: [CENTRE, 'Place start point', 'Place end point', 'Specify slot width'],
  spline: ['Place fit point'],
};
const SLOT = ['Place slot center points', 'Place slot center points', 'Specify slot width'];

export function promptFor(tool: string, clicks: number): string {
  const words = PROMPTS[tool] ?? (tool.startsWith('slot') ? SLOT : ['Place point']);
  return words[Math.min(clicks, words.length - 1)];
}
