// The replay of toolpaths on the stock: its surface and the tool in the view, and the bar that drives it.
import { html, render } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import {
  BoxGeometry,
  BufferAttribute,
  Color,
  DoubleSide,
  Group,
  Mesh,
  MeshStandardMaterial,
  PlaneGeometry,
  Vector3,
} from 'three';
import { closeCommand } from '../../app/commands';
import { clearGroup } from '../../app/display/groups';
import { A } from '../../app/state';
import { mid } from '../../base/vec';
import { boxSize } from '../../engine/cam/records';
import { fmtMetres } from '../../engine/cam/setup-sheet';
import type { Gouges } from '../../engine/cam/gouges';
import { type Replay, removes, type StockSim } from '../../engine/cam/stock';
import type { CamTool } from '../../engine/cam/types';
import { micon } from '../../ui/icon';
import { poseOf, toolModel } from './tool-model';
import { slidTo } from '../../ui/form';

const STOCK = '#b9a77c';
const [WHOLE, CUT_INTO] = [new Color(STOCK), new Color('#d02020')];

function stockSurface({ nx, ny, cell, stock }: StockSim) {
  const [width, depth] = [(nx - 1) * cell, (ny - 1) * cell];
  const grid = new PlaneGeometry(width, depth, nx - 1, ny - 1).translate(
    stock.min[0] + width / 2,
    stock.min[1] + depth / 2,
    0,
  );
  // Pushed back a little, so that a finished face shows the part and does not flicker.
  const look = {
    vertexColors: true,
    side: DoubleSide,
    roughness: 0.6,
    polygonOffset: true,
    polygonOffsetFactor: 2,
    polygonOffsetUnits: 2,
  };
  grid.setAttribute('color', new BufferAttribute(new Float32Array(3 * nx * ny), 3));
  return Object.assign(new Mesh(grid, new MeshStandardMaterial(look)), { frustumCulled: false });
}

const stockSides = ({ stock }: StockSim) =>
  new Mesh(
    new BoxGeometry(...boxSize(stock)).translate(...mid(stock.min, stock.max)),
    new MeshStandardMaterial({ color: STOCK, transparent: true, opacity: 0.35, depthWrite: false }),
  );

export class Player {
  readonly stock = new Group();
  readonly tool = new Group();
  speed = 1;
  private playing = true;
  private readonly surface: Mesh;
  private readonly bar = Object.assign(document.createElement('section'), { className: 'simbar' });
  private shownTool?: CamTool;
  private frame = 0;
  /** How deep the part is cut into at the worst place. */
  private gouge = 0;

  constructor(
    readonly replay: Replay,
    private readonly gouges: Gouges,
  ) {
    this.surface = stockSurface(replay.sim);
    this.stock.add(this.surface, stockSides(replay.sim));
    // A top that never changes would only hide the part and the path.
    this.surface.visible = replay.segs.some(removes);
    A.viewer.world.add(this.stock, this.tool);
    A.viewer.container.append(this.bar);
    document.body.toggleAttribute('data-simbar', true);
    this.seek(0);
    const tick = () => {
      this.frame = requestAnimationFrame(tick);
      if (this.playing) this.seek(replay.i + Math.max(1, Math.round(this.speed * 2)));
    };
    this.frame = requestAnimationFrame(tick);
  }

  close(): void {
    cancelAnimationFrame(this.frame);
    for (const group of [this.stock, this.tool]) clearGroup(group.removeFromParent());
    this.bar.remove();
    document.body.removeAttribute('data-simbar');
  }

  seek(i: number, playing = this.playing): void {
    const { replay } = this;
    replay.seek(i);
    const ended = replay.i === replay.segs.length;
    this.playing = playing && !ended;

    const { h, nx, ny } = replay.sim;
    const { geometry } = this.surface;
    const { position, color } = geometry.attributes;
    this.gouge = 0;
    for (let k = 0; k < h.length; k++) {
      // The mesh's rows run from the back to the front.
      const at = (ny - 1 - Math.floor(k / nx)) * nx + (k % nx);
      const deep = this.gouges.at(k);
      const { r, g, b } = deep ? CUT_INTO : WHOLE;
      position.setZ(at, h[k]);
      color.setXYZ(at, r, g, b);
      if (deep > this.gouge) this.gouge = deep;
    }
    position.needsUpdate = color.needsUpdate = true;
    geometry.computeVertexNormals();

    const { tool, a, b } = this.segment;
    if (tool !== this.shownTool) {
      clearGroup(this.tool);
      this.tool.add(...toolModel((this.shownTool = tool)));
    }
    const { tip, axis } = poseOf(ended ? b : a, tool);
    this.tool.position.copy(tip);
    this.tool.quaternion.setFromUnitVectors(new Vector3(0, 0, 1), axis);
    this.drawBar();
    A.viewer.requestRender();
  }

  private get segment() {
    return this.replay.segs[this.replay.i] ?? this.replay.segs.at(-1)!;
  }

  drawBar(): void {
    const { replay } = this;
    const { i, segs, sim, done, total } = replay;
    const button = (title: string, glyph: string, run: () => void) =>
      html`<button class="ibtn" title=${title} @click=${run}>${micon(glyph, 14)}</button>`;
    const slider = (
      label: string,
      min: number,
      max: number,
      value: number,
      set: (value: number) => void,
    ) => html`
      <input type="range" class="slider" aria-label=${label} min=${min} max=${max} style=${`--at:${(100 * value) / max}`}
        .value=${live(String(Math.round(value)))} @input=${(event: Event) => set(slidTo(event))}>`;
    const setSpeed = (value: number) => {
      this.speed = value / 10;
      this.drawBar();
    };
    const way = `${(done / 1000).toFixed(2)} / ${fmtMetres(total)}`;
    render(
      html`
        ${button('Go to start', 'first', () => this.seek(0))}
        ${button('Step back', 'prev', () => this.seek(replay.i - 1, false))}
        ${button('Play / Pause', this.playing ? 'pause' : 'play', () => this.seek(replay.i, !this.playing))}
        ${button('Step forward', 'next', () => this.seek(replay.i + 1, false))}
        ${button('Go to end', 'last', () => this.seek(segs.length))}
        ${slider('Position', 0, 1000, (1000 * i) / segs.length, value => this.seek(Math.round((value / 1000) * segs.length), false))}
        <output>${this.segment.op.name} · ${i}/${segs.length} moves · ${way}${sim.collisions ? html` · <b class="bad">⚠ ${sim.collisions} rapid collisions</b>` : ''}${this.gouge ? html` · <b class="bad">⚠ ${this.gouge.toFixed(1)} mm into the part (red)</b>` : ''}</output>
        <label>Speed ${slider('Speed', 1, 100, this.speed * 10, setSpeed)}</label>
        <button class="btn" @click=${() => closeCommand(false)}>Close</button>`,
      this.bar,
    );
  }
}
