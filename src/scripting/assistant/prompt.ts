// Everything that the model is told: how to answer, what the design is like, and what came of its script.
import { roundTo } from '../../base/numbers';
import type { BodyInfo } from '../../engine/kernel/types';
import { API_DOC } from '../api-doc';
import type { DesignState } from '../automation';
import type { ScriptResult } from '../runner';

const RULES = `You are Kelderon Assistant, built into Kelderon, a parametric CAD program for Windows. The user may be a beginner. Keep answers short and plain; give numbered steps for how-to questions.
To build or change the design: write one short sentence, then exactly ONE \`\`\`python code block that uses the API below. Do not call kn.new_document() unless the user asks for a new design. Work in millimetres. Do not write files unless asked. The script runs in the open design and you will be told the result; if it failed, reply with a corrected complete script.
For questions that don't need the design changed, answer without code.`;

const HOW_TO = `How Kelderon is used:
Tabs of the Design workspace: SOLID, SURFACE, MESH, SHEET METAL, PLASTIC, MANAGE, UTILITIES.
Mouse: middle-drag pans, Shift+middle-drag orbits, the wheel zooms toward the cursor, a left click selects, a right click opens the marking menu.
Keys: S toolbox, L line, R rectangle, C circle, D sketch dimension, X construction, E extrude, Q press pull, H hole, F fillet, M move, I measure, J joint, P project, T trim, O offset, Ctrl+Z undo, Ctrl+Y redo, Ctrl+S save, F6 fit.
To make a part: Create Sketch, pick a plane, draw, Finish Sketch, then Extrude the profile.
To export: File > Export; STL or 3MF for printing, GLB for Blender.`;

export const EXAMPLES: [request: string, script: string][] = [
  [
    'A 60 x 40 mm plate, 5 mm thick, with an M4 hole in each corner, 6 mm from the edges',
    `kn.box(60, 40, 5)  # x -30..30, y -20..20, z 0..5
for x in (-24, 24):
    for y in (-14, 14):
        kn.hole(x, y, 5, 4.5)  # on the top face, right through`,
  ],
  [
    'An L bracket, 50 wide, base 40 deep, 40 tall, 4 mm thick, with two M5 holes in each leg',
    `kn.box(50, 40, 4)  # base: x -25..25, y -20..20, z 0..4
kn.box(50, 4, 40, y=18, op="join")  # upright: y 16..20, z 0..40
for x in (-15, 15):
    kn.hole(x, -6, 4, 5.5)  # top face of the base, z 4
    kn.hole(x, 16, 26, 5.5)  # front face of the upright, y 16`,
  ],
  [
    'An open-top tray, 80 x 50 x 30, with 2 mm walls and rounded corners',
    `kn.box(80, 50, 30)  # x -40..40, y -25..25, z 0..30
kn.fillet(3, "vertical")  # round first
kn.shell(2, "top")  # then hollow; the top face at z 30 goes`,
  ],
  [
    'A 20 mm round post, 30 tall, with a 6 mm hole down the middle and 1 mm chamfers',
    `kn.cylinder(10, 30)  # radius 10, about the Z axis, z 0..30
kn.hole(0, 0, 30, 6)  # from the top face, right through
kn.chamfer(1, "circular")`,
  ],
].map(([request, script]) => [request, `import kelderon as kn\n${script}`]);

const PATTERNS = `Tested patterns to copy:
${EXAMPLES.map(([request, script]) => `Request: ${request}\n\`\`\`python\n${script}\n\`\`\``).join('\n')}
box and rect are centred on x and y. The point of a hole must lie exactly on a face of the body. Use only the functions listed above. Make the whole part in one script.`;

const rounded = (numbers: readonly number[] = [], decimals = 2) => numbers.map(n => roundTo(n, decimals));

export function systemPrompt({ document, features, bodies }: DesignState, workspace: string): string {
  const brief = {
    document,
    workspace,
    features: features.slice(-40).map(f => `${f.name} (${f.type})${f.error ? ` ERROR: ${f.error}` : ''}`),
    bodies: bodies.map(({ name, size }) => `${name}: ${size ? `${rounded(size).join(' x ')} mm` : ''}`),
  };
  return [RULES, HOW_TO, API_DOC, PATTERNS, `Current design: ${JSON.stringify(brief)}`].join('\n\n');
}

export const checkRequest = (request: string): string =>
  `Check the result against my request: "${request}". If it matches, reply only the word DONE. If anything is wrong (size, hole positions, missing feature), reply with a corrected COMPLETE script that builds the whole part again; it will replace the previous attempt.`;

/** Empty when the script ran to its end and no feature of the design fails. */
export const failureOf = ({ error, errors = {} }: ScriptResult): string =>
  error || Object.values(errors).join('; ');

/** For the user. */
export function runSummary(result: ScriptResult): string {
  if (failureOf(result)) return `The script failed: ${failureOf(result)}`;
  const bodies = result.bodies?.map(({ name, size }) => `${name} ${rounded(size, 1).join('×')} mm`);
  return bodies?.length ? `Done: ${bodies.join(', ')}` : 'Done';
}

const measures = ({ name, size, min, max, volume_mm3, faces }: BodyInfo): string =>
  `${name}: size [${rounded(size)}], from [${rounded(min)}] to [${rounded(max)}], volume ${Math.round(volume_mm3 ?? 0)} mm3, ${faces ?? '?'} faces`;

/** For the model. */
export function runReport(result: ScriptResult): string {
  const failure = failureOf(result);
  return [
    'Kelderon ran your script.',
    failure ? `It FAILED with: ${failure}` : 'It worked.',
    result.log.length && `Printed: ${result.log.join(' ').slice(0, 800)}`,
    `Bodies now: ${result.bodies?.map(measures).join('; ') || 'none'}.`,
    failure && 'Reply with a corrected complete script.',
  ]
    .filter(Boolean)
    .join(' ');
}
