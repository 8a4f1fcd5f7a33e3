// The Print Preview: a sliced print, one layer at a time.
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { ref } from 'lit-html/directives/ref.js';
import { type Box2, boxOf } from '../../../base/box2';
import type { Vec2 } from '../../../base/vec';
import { filamentMetres, filamentWeight } from '../../../engine/cam/post/printer';
import { fmtTime } from '../../../engine/cam/setup-sheet';
import type { PrintLayer, PrintPart, Toolpath } from '../../../engine/cam/types';
import { liveWindow, slidTo } from '../../../ui/form';
import { generated } from '../generation';
import { camSetup } from '../state';

const LINES: Record<PrintPart, [name: string, color: string]> = {
  outer: ['outer wall', '#f39a3d'],
  inner: ['inner wall', '#e0c060'],
  infill: ['infill', '#58a6e8'],
  skin: ['solid fill', '#3aa757'],
  support: ['support', '#b07cd8'],
  brim: ['brim', '#8c95a3'],
};
const [WIDTH, HEIGHT, MARGIN] = [620, 420, 10];

function drawLayer(
  canvas: HTMLCanvasElement,
  { moves, print }: Toolpath,
  [x0, y0, x1, y1]: Box2,
  layer: PrintLayer,
): void {
  [canvas.width, canvas.height] = [WIDTH * devicePixelRatio, HEIGHT * devicePixelRatio];
  const pen = canvas.getContext('2d')!;
  const s = Math.min(
    (WIDTH - 2 * MARGIN) / Math.max(1, x1 - x0),
    (HEIGHT - 2 * MARGIN) / Math.max(1, y1 - y0),
  );
  pen.translate(canvas.width / 2, canvas.height / 2);
  pen.scale(s * devicePixelRatio, -s * devicePixelRatio);
  pen.translate(-(x0 + x1) / 2, -(y0 + y1) / 2);
  pen.lineWidth = Math.max(1 / s, 0.8 * print!.settings.lineWidth);
  pen.lineCap = 'round';
  for (const [part, [, color]] of Object.entries(LINES)) {
    pen.strokeStyle = color;
    pen.beginPath();
    for (let i = layer.from + 1; i < layer.to; i++) {
      if (moves[i].part !== part) continue;
      pen.moveTo(moves[i - 1].x, moves[i - 1].y);
      pen.lineTo(moves[i].x, moves[i].y);
    }
    pen.stroke();
  }
}

function show(path: Toolpath, box: Box2, n: number): void {
  const print = path.print!;
  const { layers, zBed, time } = print;
  const layer = layers[n - 1];
  liveWindow(
    'PRINT PREVIEW',
    'cam-window print-preview',
    html`<canvas ${ref(canvas => canvas && drawLayer(canvas as HTMLCanvasElement, path, box, layer))}></canvas>
      <label>
        <output>Layer ${n} of ${layers.length} · ${(layer.z - zBed).toFixed(2)} mm${layer.solid ? ' · solid' : ''}</output>
        <input type="range" class="slider" aria-label="Layer" min="1" max=${layers.length} .value=${live(String(n))}
          style=${`--at:${(100 * (n - 1)) / Math.max(1, layers.length - 1)}`}
          @input=${(event: Event) => show(path, box, slidTo(event))}>
      </label>
      <ul>${Object.values(LINES).map(([name, color]) => html`<li><i style=${`background:${color}`}></i>${name}</li>`)}</ul>
      <p>${layers.length} layers · ${filamentMetres(print)} of filament (${filamentWeight(print)}) · about ${fmtTime(time)}</p>`,
  );
}

export async function printPreview(): Promise<void> {
  const setup = camSetup();
  const op = setup?.ops.find(({ type, suppressed }) => type === 'additive' && !suppressed);
  if (!setup || !op) throw new Error('Add an FFF Print operation first');
  if (!(await generated(setup, [op]))) return;
  const path = op.toolpath;
  if (!path?.print) throw new Error(op.error ?? 'The print could not be generated');
  show(path, boxOf(path.moves.map(({ x, y }): Vec2 => [x, y])), path.print.layers.length);
}
