// The 3D view by itself, with bodies made by hand: where things are seen, what is picked and what is drawn.
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { closePages, openPage } from '../browser';

/**
 * All tests work on one viewer in this page. beforeEach does not touch the grid, so a test that
 * hides it has to show it again.
 */
let page: Page;
const run = (code: string): Promise<any> => page.evaluate(code);

beforeAll(async () => {
  // The size matters below: the middle of the view is at 600, 400, and the four views measure 600
  // by 400.
  page = await openPage({ width: 1200, height: 800 });
  // This function runs in the page and sees nothing of this file. What the tests need later has to
  // be made a global at its end.
  await page.evaluate(async () => {
    // The labels lie over the whole view and must let the pointer through, or the view would get
    // no mouse events.
    document.body.innerHTML = `<style>body { margin: 0 } #view, #view > * { position: absolute; inset: 0 }
      #gridlabels { pointer-events: none }</style>
      <div id="view"><div id="gridlabels"></div><div style="inset: 8px 14px auto auto"><div id="cube"></div></div></div>`;
    const { Viewer } = await load('/src/viewer/index.ts');
    const THREE = await load('three');
    const v = new Viewer(document.getElementById('view')!, document.getElementById('cube')!);

    /** A block from one corner to the other, with six faces and twelve edges. */
    const block = (a: number[], b: number[], more = {}) => {
      const vertices: number[] = [];
      const normals: number[] = [];
      const triangles: number[] = [];
      const lines: number[] = [];
      // The bits of i choose the side for x, y and z: 5 is binary 101, so x and z come from b and
      // y from a.
      const corner = (i: number) => [0, 1, 2].map(axis => (i & (1 << axis) ? b : a)[axis]);
      for (let face = 0; face < 6; face++) {
        // Faces 0 and 1 are the low and high side in x, 2 and 3 in y, 4 and 5 in z. Tests use
        // these numbers: 2 is the front and 5 the top.
        const axis = face >> 1;
        // The two other axes are taken in cyclic order, as bits that can be joined to a corner
        // number.
        const [u, w] = [1 << ((axis + 1) % 3), 1 << ((axis + 2) % 3)];
        const at = face & 1 ? 1 << axis : 0;
        // Each face brings its own four vertices, since a corner needs a different normal on each
        // of its three faces.
        const first = vertices.length / 3;
        // The four corners are visited around the face. For face 5 they are 4, 5, 7 and 6.
        for (const i of [at, at | u, at | u | w, at | w]) {
          vertices.push(...corner(i));
          normals.push(...[0, 1, 2].map(n => (n === axis ? (face & 1 ? 1 : -1) : 0)));
        }
        // This round turns counterclockwise when seen from the high side. On the low side the
        // order is reversed, so that both triangles face outwards.
        const turn = face & 1 ? [0, 1, 2, 0, 2, 3] : [0, 2, 1, 0, 3, 2];
        triangles.push(...turn.map(i => first + i));
      }
      // An edge joins two corners that differ in one bit, and it is written only from the one
      // where that bit is 0. So each of the twelve comes once.
      for (let i = 0; i < 8; i++)
        for (const bit of [1, 2, 4]) if (!(i & bit)) lines.push(...corner(i), ...corner(i | bit));
      // Face groups count triangle indices, six per face; edge groups count points, two per edge.
      // `more` comes last and can replace anything, such as the key.
      return {
        key: 'b1',
        name: 'Body1',
        shape: {},
        faces: new Map(),
        edgeMids: new Map(),
        meshData: {
          vertices,
          normals,
          triangles,
          faceGroups: [0, 1, 2, 3, 4, 5].map(faceId => ({ start: 6 * faceId, count: 6, faceId })),
        },
        edgeData: {
          lines,
          edgeGroups: Array.from({ length: 12 }, (_, edgeId) => ({ start: 2 * edgeId, count: 2, edgeId })),
        },
        ...more,
      };
    };
    // The matrix is written row by row, with the shift in x at the end of the first row. The
    // elements of a three.js matrix go by columns.
    const moved = (x: number) => [1, 0, 0, x, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1];
    /** What is on the canvas after a frame drawn now: red, green, blue and alpha at a point of the page. */
    const picture = () => {
      // Drawing and copying happen in one go, because a WebGL canvas may lose its content once the
      // browser has shown the frame.
      v.tick();
      const canvas = document.createElement('canvas');
      Object.assign(canvas, { width: v.renderer.domElement.width, height: v.renderer.domElement.height });
      const g = canvas.getContext('2d')!;
      g.drawImage(v.renderer.domElement, 0, 0);
      return { at: (x: number, y: number) => [...g.getImageData(x, y, 1, 1).data], url: canvas.toDataURL() };
    };
    const frames = async (n = 2) => {
      for (let i = 0; i < n; i++) await new Promise(requestAnimationFrame);
    };
    // The tests send code as strings, which can reach only globals.
    Object.assign(globalThis, { THREE, v, block, moved, picture, frames });
  });
});
afterAll(closePages);

// The bodies come before the fit, which measures them, and the animation time is set first so that
// the fit arrives at once. tick() then applies the camera.
beforeEach(() =>
  run(`v.animDur = 0; v.setLayout(1); v.setRenderMode(null); v.setVisualStyle('edges'); v.setProjection('perspective');
    v.orbitMode = 'constrained'; v.navOverride = null; v.overlay.clear();
    v.setBodies([block([-50, -50, 0], [50, 50, 100])]); v.fit([1, -1.2, .9]); v.tick()`),
);

const distance = () => run('v.camera.position.distanceTo(v.target)');

test('fitting a cube; zooming leaves what is under the pointer there', async () => {
  expect(await distance()).toBeCloseTo(331.197, 3);
  for (const projection of ['perspective', 'orthographic']) {
    // Twenty steps of 0.9 bring the camera to about an eighth of the distance. The point that was
    // under the pointer before must still be there, to a hundredth of a pixel.
    const [x, y] = await run(`(() => { v.setProjection('${projection}'); const { point } = v.pick(650, 300);
      for (let i = 0; i < 20; i++) v.zoomAt(650, 300, .9);
      return v.toScreen(point); })()`);
    expect(Math.hypot(x - 650, y - 300)).toBeLessThan(0.01);
  }
});

test('zooming over empty space, seen from the side, keeps the target by the part', async () => {
  for (const projection of ['perspective', 'orthographic'])
    for (const y of [300, 400, 401, 500]) {
      // The camera looks along y, only a hair above the level. A line of sight meets the ground
      // hardly at all or immensely far away, and a zoom that aimed there would carry the target
      // off. Rows 400 and 401 are right at the horizon.
      const [target, camera] = await run(`(() => { v.setProjection('${projection}'); v.target.set(0, 0, 0);
        v.animateTo([0, -1, 1e-17], [0, 0, 1], [0, 0, 0], 300); v.tick();
        for (let i = 0; i < 5; i++) v.zoomAt(900, ${y}, .9);
        return [v.target.y, v.camera.position.y]; })()`);
      // Five steps shorten 300 to 300 × 0.9^5, about 177.1, and the target keeps its y of 0.
      expect([target, camera]).toEqual([expect.closeTo(0, 3), expect.closeTo(-300 * 0.9 ** 5, 3)]);
    }
});

test('zooming ends at both ends of its range, and always leads back into it', async () => {
  // The distance is set by hand first, so a test can also start outside the range that zooming
  // allows.
  const zoom = (from: number, f: number) =>
    run(`v.camera.position.sub(v.target).setLength(${from}).add(v.target); v.zoomAt(600, 400, ${f});
      v.camera.position.distanceTo(v.target)`);
  // Halving 0.6 has no effect, and neither has doubling 40000.
  expect(await zoom(0.6, 0.5)).toBeCloseTo(0.6, 6);
  expect(await zoom(40000, 2)).toBeCloseTo(40000, 3);
  // From outside the range a step further out does nothing, but one towards it counts in full,
  // even if it does not get there: 90000 becomes 81000.
  expect(await zoom(90000, 1.1)).toBeCloseTo(90000, 3);
  expect(await zoom(90000, 0.9)).toBeCloseTo(81000, 3);
  expect(await zoom(0.2, 1.5)).toBeCloseTo(0.3, 6);
});

test('orbiting starts at once from straight above, stops before the poles or passes them without a jump', async () => {
  // The answer is the direction from the target to the camera, with length 1.
  const orbit = (dx: number, dy: number) =>
    run(`v.orbit(${dx}, ${dy}); v.camera.position.clone().sub(v.target).normalize().toArray()`);
  await run("v.setView('top'); v.tick()");
  const [x, y, z] = await orbit(0, 1);
  // One pixel turns the view by 0.006 radians, and from straight above it already takes effect.
  expect([x, y, z].map(n => +n.toFixed(4))).toEqual([0, -0.006, 1]);
  // 5000 pixels would be 30 radians. The constrained orbit stops 0.001 short of straight above and
  // of straight below.
  expect((await orbit(0, -5000))[2]).toBeCloseTo(Math.cos(0.001), 9);
  expect((await orbit(0, 5000))[2]).toBeCloseTo(-Math.cos(0.001), 9);
  // 2000 steps of 0.006 make 12 radians, nearly two full turns, so both poles are passed. A flip
  // there would show as one large angle between two steps; the ordinary step is about 0.007.
  const largest = await run(`(() => { v.orbitMode = 'free'; let largest = 0;
    for (let i = 0; i < 2000; i++) {
      const before = v.camera.quaternion.clone(); v.orbit(0.5, 1);
      largest = Math.max(largest, before.angleTo(v.camera.quaternion));
    } return largest; })()`);
  expect(largest).toBeLessThan(0.01);
});

test('a camera move never passes through the part or loses its up', async () => {
  const worst =
    await run(`(() => { const names = ['top', 'bottom', 'front', 'back', 'left', 'iso']; let worst = Infinity;
    const { render } = v.renderer; v.renderer.render = v.cube.render = () => {}; // hundreds of frames would wait to be shown
    for (const from of names) for (const to of names) {
      v.animDur = 0; v.setView(from); v.tick(); v.animDur = 400; v.setView(to);
      for (let k = 0; k <= 1; k += 1 / 16) {
        v.anim.t0 = performance.now() - k * 400; v.tick();
        const off = v.camera.position.clone().sub(v.target);
        const up = new THREE.Vector3(0, 1, 0).applyQuaternion(v.camera.quaternion);
        worst = Math.min(worst, off.length() / 331 * up.cross(off.clone().normalize()).length());
        if (!v.anim) break;
      }
    } v.renderer.render = render; delete v.cube.render;
    return worst; })()`);
  expect(worst).toBeGreaterThan(0.5);
});

test.each(['v.fit()', "v.fitBody('b1')", 'wheel'])(
  '%s in the middle of a move leaves no view turned halfway',
  async next => {
    // Moving the start back by 150 of 400 ms stops in the middle of the turn, without waiting for
    // it.
    await run(
      `v.animDur = 0; v.setView('home'); v.tick(); v.animDur = 400; v.setView('top'); v.tick(); v.anim.t0 -= 150; v.tick()`,
    );
    if (next === 'wheel') await page.mouse.wheel({ deltaY: 100 });
    else await run(`${next}; 0`);
    await page.waitForFunction('!v.anim');
    // The first eleven elements hold the three axes of the camera. They are those of the world
    // when it looks straight down with y up.
    const axes = await run(`v.camera.updateMatrixWorld(), v.camera.matrixWorld.elements.slice(0, 11)`);
    // Adding 0 turns -0 into 0, which toEqual would otherwise tell apart.
    expect(axes.map((n: number) => +n.toFixed(3) + 0)).toEqual([1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1]);
  },
);

test('mouse and wheel', async () => {
  const drag = async (button: 'left' | 'middle', dx: number, dy: number) => {
    // The state before stays in the page, as vectors and quaternions would lose their methods on
    // the way here.
    await run(
      'globalThis.was = [v.target.clone(), v.camera.quaternion.clone(), v.camera.position.distanceTo(v.target)]; 0',
    );
    await page.mouse.move(600, 400);
    await page.mouse.down({ button });
    await page.mouse.move(600 + dx, 400 + dy);
    await page.mouse.up({ button });
    // Three numbers come back: how far the target went in pixels, how far the camera turned, and
    // the ratio of the distances.
    return run(`[v.target.distanceTo(was[0]) / v.pixelSize(), v.camera.quaternion.angleTo(was[1]),
      v.camera.position.distanceTo(v.target) / was[2]].map(n => +n.toFixed(3))`);
  };
  // A move of 30 and 40 is 50 pixels long, and the target goes just as far.
  expect(await drag('middle', 30, 40)).toEqual([50, 0, 1]);
  await page.keyboard.down('Shift');
  // 100 pixels at 0.006 radians each turn the view by 0.6.
  expect(await drag('middle', 100, 0)).toEqual([0, expect.closeTo(0.6, 1), 1]);
  await page.keyboard.up('Shift');
  expect(await drag('left', 30, 40)).toEqual([0, 0, 1]);
  await run("v.navOverride = 'zoom'");
  // Each pixel of the drag multiplies the distance by 1.01, so 100 of them give about 2.7.
  expect((await drag('left', 0, 100))[2]).toBeCloseTo(1.01 ** 100, 2);
  // The move would take a thousand seconds, so it can only be over because the wheel ended it.
  await run("v.animDur = 1e6; v.setView('top')");
  await page.mouse.wheel({ deltaY: 100 });
  await run('frames()');
  expect(await run('v.anim')).toBeNull();
});

test('picks the edge within seven pixels that is not hidden, else the face', async () => {
  // From the front the block is a square, with its edge at x = 5 on the outline. Beyond that edge
  // lies nothing, on the near side the front face.
  await run(
    "v.setProjection('orthographic'); v.setBodies([block([-5, -5, 0], [5, 5, 10])]); v.setView('front'); v.tick(); v.fit(); v.tick()",
  );
  const pick = (point: number[], dx: number, filter = '{ faces: true, edges: true }') =>
    run(`(() => { const [x, y] = v.toScreen([${point}]); const hit = v.pick(x + ${dx}, y, ${filter});
      return hit && (hit.kind === 'edge' ? 'edge' : 'face ' + hit.faceId); })()`);
  // 6.9 pixels still give the edge on both sides. At 7.1 there is nothing outside and face 2, the
  // front, inside.
  expect(await pick([5, -5, 5], 6.9)).toBe('edge');
  expect(await pick([5, -5, 5], 7.1)).toBeNull();
  expect(await pick([5, -5, 5], -6.9)).toBe('edge');
  expect(await pick([5, -5, 5], -7.1)).toBe('face 2');
  expect(await pick([5, -5, 5], -3, '{ faces: true }')).toBe('face 2');
  // The middle of the front face is far from its edges, and the face itself was not asked for.
  expect(await pick([0, -5, 5], 0, '{ edges: true }')).toBeNull();
  // Of two edges that cover each other the one in front, whichever comes first in the body.
  const depth = (x: number) =>
    run(`(() => { const [sx, sy] = v.toScreen([${x}, 0, 5]); return v.pick(sx + ${x / 2}, sy).point.y; })()`);
  expect([await depth(5), await depth(-5)]).toEqual([-5, -5]);
  await run("v.setProjection('perspective'); v.fit([1, -1.2, .9]); v.tick()");
  expect(await pick([-5, 5, 5], 0)).toBe('face 5'); // the top hides the edge at the far corner
});

test('an unchanged body keeps its geometry, a moved copy draws with it, and losing the copy costs it nothing', async () => {
  // The copy shares the mesh data of the first body and differs by its key and a shift of 60. The
  // facts say that the geometry is the same object, that the shift is not in the mesh's own
  // matrix, and that a pick at x = 70 finds the copy. The last picture must equal the first, so
  // removing the copy took nothing the other body draws with.
  const result = await run(`(() => {
    const one = block([0, 0, 0], [20, 20, 20]);
    const copy = { ...one, key: 'b2', xf: moved(60) };
    v.setBodies([one]); v.fit([1, -1.2, .9]); v.tick();
    const { geometry } = v.bodies[0].mesh, alone = picture().url;
    v.setBodies([one, copy]); v.tick();
    const [a, b] = v.bodies;
    const [x, y] = v.toScreen([70, 0, 10]), hit = v.pick(x, y);
    const facts = [a.mesh.geometry === geometry, b.mesh.matrix.equals(new THREE.Matrix4()), hit?.body, Math.round(hit?.point.x)];
    v.setBodies([one]); v.tick();
    return [...facts, picture().url === alone];
  })()`);
  expect(result).toEqual([true, true, 'b2', 70, true]);
});

test('a body follows the hand with its highlights before its triangles move', async () => {
  // The shift of 40 is marked as live. The geometry object stays, while the highlight, the points
  // of the edges and the pick must already be at the new place.
  const result = await run(`(() => {
    const one = block([0, 0, 0], [20, 20, 20]);
    v.setBodies([one]); const still = v.bodies[0].mesh.geometry;
    v.setBodies([{ ...one, xf: moved(40), xfLive: true }]);
    const [body] = v.bodies, mark = v.faceOverlay(body, body.faceGroups[2], 'red');
    v.overlay.add(mark); v.tick();
    const [x, y] = v.toScreen([50, 0, 10]);
    return [body.mesh.geometry === still, new THREE.Box3().setFromObject(mark).min.x, body.edges[0].pts[0].x, v.pick(x, y)?.faceId];
  })()`);
  expect(result).toEqual([true, 40, 40, 2]);
});

test('visual styles: which faces and edges are seen', async () => {
  // The lines of the grid would be counted as edges of the part.
  await run("v.setProjection('orthographic'); v.grid.visible = false; v.fit([1, -1.2, .9]); v.tick()");
  const seen: Record<string, string> = {};
  for (const style of ['shaded', 'hidden', 'edges', 'wire', 'wirehidden', 'wirevis'])
    seen[style] = await run(`(() => { v.setVisualStyle('${style}'); const { at } = picture();
      const drawn = p => { const [x, y] = v.toScreen(p).map(Math.round); let darkest = 255, alpha = 0;
        for (let dx = -2; dx <= 2; dx++) { const c = at(x + dx, y); alpha = Math.max(alpha, c[3]); darkest = Math.min(darkest, c[3] ? c[0] : 255); }
        return [darkest, alpha]; };
      const face = drawn([20, -50, 30])[1] > 200, front = drawn([50, -50, 40]), back = drawn([-50, 50, 30]), plain = drawn([20, -50, 30])[0];
      const line = ([dark, alpha]) => face ? dark < plain - 40 : alpha > 100;
      return [face && 'face', line(front) && 'front', line(back) && 'back'].filter(Boolean).join(' '); })()`);
  await run('v.grid.visible = true');
  expect(seen).toEqual({
    shaded: 'face',
    hidden: 'face front back',
    edges: 'face front',
    wire: 'front back',
    wirehidden: 'front back',
    wirevis: 'front',
  });
});

test('a flat face is evenly lit, however thin its triangles are', async () => {
  // Points 4 to 63 form the row, bowed by at most 0.001, so the triangles between them are
  // slivers. All points have z = 0 and the same normal, so the face should have one tone. It is
  // read along the row and 0.3 to either side, from three directions.
  const spread = await run(`(() => {
    // Two large triangles with a row of points between them, hardly off the line where they would meet.
    const face = block([0, 0, 0], [1, 1, 1]), n = 60, vertices = [-50, -31, 0, 50, 27, 0, 60, -60, 0, -60, 60, 0], triangles = [0, 2, 1, 0, 1, n + 3];
    for (let i = 1; i <= n; i++) {
      const k = i / (n + 1), bow = .004 * k * (1 - k);
      vertices.push(-50 + 100 * k - .5 * bow, -31 + 58 * k + bow, 0);
      if (i < n) triangles.push(0, i + 4, i + 3, 3, i + 3, i + 4);
    }
    triangles.push(3, 0, 4, 3, n + 3, 1);
    face.meshData = { vertices, triangles, normals: vertices.map((_, i) => i % 3 === 2 ? 1 : 0), faceGroups: [{ start: 0, count: triangles.length, faceId: 1 }] };
    v.setProjection('orthographic'); v.grid.visible = false; v.setVisualStyle('shaded'); v.setBodies([face]);
    let spread = 0;
    for (const dir of [[1, -1.2, .9], [-1, -1.3, .7], [.2, -1, 2]]) {
      v.fit(dir); const { at } = picture(), seen = [];
      for (let k = .05; k < .95; k += .001) for (const off of [-.3, 0, .3]) {
        const [x, y] = v.toScreen([-50 + 100 * k, -31 + 58 * k + off, 0]);
        seen.push(at(Math.floor(x), Math.floor(y))[0]);
      }
      spread = Math.max(spread, Math.max(...seen) - Math.min(...seen));
    }
    v.grid.visible = true;
    return spread; })()`);
  // Out of 255 levels, small differences from rounding are allowed.
  expect(spread).toBeLessThan(5);
});

test('small parts do not show through the wall before them', async () => {
  // The crumbs stand in 20 rows of 20, about 200 behind a wall 2 thick, and are at most 0.13 wide
  // and high. In the middle of the picture each pixel must have the tone of the wall; one that
  // differs by more than 9 is counted.
  const odd = await run(`(() => {
    const crumbs = Array.from({ length: 400 }, (_, i) => {
      const at = [(i % 20) * 17.3 - 170, 200, Math.floor(i / 20) * 17.7 - 170];
      return block(at, at.map((x, axis) => x + [.01 * (i % 9) + .01, 3, .02 * (i % 7) + .01][axis]), { key: 'c' + i });
    });
    v.setProjection('orthographic'); v.grid.visible = false; v.setBodies([block([-200, 0, -200], [200, 2, 200]), ...crumbs]); v.fit([-.3, -1, .4]);
    const { at } = picture(), wall = at(600, 400)[0];
    let odd = 0;
    for (let x = 520; x < 680; x++) for (let y = 320; y < 480; y++) if (Math.abs(at(x, y)[0] - wall) > 9) odd++;
    v.grid.visible = true;
    return odd; })()`);
  expect(odd).toBe(0);
});

test('side views: their places, their size, and how they follow the model', async () => {
  // The main view keeps the upper left quarter. The three others follow as x, y, width and height:
  // upper right, lower left and lower right.
  const rects = await run('v.setLayout(4); [v.paneSize, ...v.panes.map(pane => pane.rect)]');
  expect(rects).toEqual([
    [600, 400],
    [600, 0, 600, 400],
    [0, 400, 600, 400],
    [600, 400, 600, 400],
  ]);
  // The views adjust in a microtask after the bodies change, so the reading waits for one as well.
  const halves = () =>
    run('new Promise(queueMicrotask).then(() => v.panes.map(pane => +pane.half.toFixed(3)))');
  await run('v.setBodies([block([0, 0, 0], [100, 40, 20])])');
  expect((await halves())[0]).toBe(40);
  // Zoomed by hand, about the point under the pointer, a view no longer follows; a fit brings it back.
  await page.mouse.move(700, 100);
  const under = 'v._paneWorld(v.panes[0], 100, 100).toArray().map(n => +n.toFixed(6))';
  const before = await run(under);
  await page.mouse.wheel({ deltaY: 200 });
  await run('frames()');
  expect(await run(under)).toEqual(before);
  const zoomed = (await halves())[0];
  // The wheel divides by 1.0015 per unit, so 200 units make about 29.6 of the 40.
  expect(zoomed).toBeCloseTo(40 / 1.0015 ** 200, 2);
  await run('v.setBodies([block([0, 0, 0], [200, 80, 40])])');
  // The body is twice as large now, but the view zoomed by hand keeps its scale. After the fit the
  // value is 80, twice the first one.
  expect((await halves())[0]).toBe(zoomed);
  await run('v.fit()');
  expect((await halves())[0]).toBe(80);
  // A double click in the lower left view turns the main camera to look along y, as from the
  // front.
  await page.mouse.click(300, 600, { count: 2 });
  await run('frames()');
  expect(await run('v.camera.getWorldDirection(new THREE.Vector3()).toArray().map(Math.round)')).toEqual([
    0, 1, 0,
  ]);
});

test('the cube turns the view to the face, edge or corner that is clicked', async () => {
  const click = async (point: number[]) => {
    // Each click starts from the same view, since the place must be on a side of the cube that
    // faces the viewer.
    await run('v.fit([1, -1.2, .9]); v.tick()');
    const [x, y] =
      await run(`(() => { const p = new THREE.Vector3(${point}).project(v.cube.camera), r = v.cube.renderer.domElement.getBoundingClientRect();
      return [r.left + (p.x + 1) / 2 * r.width, r.top + (1 - p.y) / 2 * r.height]; })()`);
    await page.mouse.click(x, y);
    await run('frames()');
    return run('v.camera.position.clone().sub(v.target).normalize().toArray().map(n => +n.toFixed(2))');
  };
  // The sides of the cube are 0.75 from its middle. A click near a rim means the edge, and near a
  // corner all three sides, so the parts of the direction are 1, 1/√2 or 1/√3.
  expect(await click([0, 0, 0.75])).toEqual([0, 0, 1]);
  expect(await click([0, -0.6, 0.75])).toEqual([0, -0.71, 0.71]);
  expect(await click([0.6, -0.75, 0.6])).toEqual([0.58, -0.58, 0.58]);
});

test('a still picture leaves the view as it was, also when it fails', async () => {
  // Of its own accord, the grid looks only twice a second how far the bodies reach.
  await run('v.groundGrid.extent = null; v.updateGrid()');
  // The picture is part of the state, so a change that shows only in the pixels is found too.
  const state =
    'v.tick(); [v.renderer.domElement.width, v.camera.aspect, v.grid.visible, v.overlay.visible, picture().url]';
  const before = await run(state);
  // The picture has the size asked for, although it is drawn with `ssaa` 2. Its corner is fully
  // transparent and its middle, where the cube is, opaque.
  const pixels = await run(`(async () => {
    v.setRenderMode({}); const image = await createImageBitmap(await v.renderImage(300, 200, { ssaa: 2, transparent: true }));
    v.setRenderMode(null); const g = new OffscreenCanvas(300, 200).getContext('2d'); g.drawImage(image, 0, 0);
    return [image.width, image.height, g.getImageData(2, 2, 1, 1).data[3], g.getImageData(150, 100, 1, 1).data[3]];
  })()`);
  expect(pixels).toEqual([300, 200, 0, 255]);
  expect(await run(state)).toEqual(before);
  // The size is far from that of the view, so a width or aspect left behind would show. The
  // `finally` gives the renderer its method back before the state is read again.
  const failed =
    await run(`(async () => { const { render } = v.renderer; v.renderer.render = () => { throw new Error('lost'); };
    try { return await v.renderImage(900, 100).then(() => 'made', error => error.message); } finally { v.renderer.render = render; } })()`);
  expect(failed).toBe('lost');
  expect(await run(state)).toEqual(before);
});

test('the surroundings stand upright however they are turned, in both projections', async () => {
  // The four corners of the view are free of the part. An opaque pixel with more blue than green
  // is sky. If the turn were about a wrong axis, the horizon would tilt and left and right would
  // differ.
  const blue = await run(`['perspective', 'orthographic'].flatMap(projection => [0, 90].map(rotation => {
    v.setProjection(projection); v.setView('front'); v.tick();
    v.setRenderMode({ environment: 'Field', background: 'environment', rotation });
    const { at } = picture(), tint = ([r, g, b, a]) => a === 255 && b > g ? 'sky' : 'ground';
    return [tint(at(20, 5)), tint(at(1180, 5)), tint(at(20, 795)), tint(at(1180, 795))].join(' ');
  }))`);
  expect(blue).toEqual(Array(4).fill('sky sky ground ground'));
});

test('draws when something has changed, and only then', async () => {
  await run(
    'globalThis.mark = new THREE.Mesh(new THREE.BoxGeometry(9, 9, 9), new THREE.MeshBasicMaterial({ transparent: true, side: THREE.DoubleSide }))',
  );
  // The changes build on each other: the mark stays in the overlay, and it is moved once more
  // while hidden. Three frames before each let the view come to rest, and the renderer's frame
  // counter then tells whether anything was drawn.
  const drawn = await run(`(async () => {
    const answer = {};
    for (const [what, change] of Object.entries({
      nothing: () => {}, added: () => v.overlay.add(mark), moved: () => (mark.position.x = 5), coloured: () => mark.material.color.set('red'),
      faded: () => (mark.material.opacity = .5), 'left alone': () => {}, hidden: () => (mark.visible = false), 'while hidden': () => (mark.position.x = 9),
      turned: () => v.orbit(3, 0), 'at rest': () => {},
    })) {
      await frames(3);
      const before = v.renderer.info.render.frame;
      change();
      await frames(3);
      answer[what] = v.renderer.info.render.frame > before;
    }
    return Object.entries(answer).filter(([, drawn]) => !drawn).map(([what]) => what).join();
  })()`);
  // The list names the steps that drew nothing. A hidden object that moves is among them, since
  // nothing visible changed.
  expect(drawn).toBe('nothing,left alone,while hidden,at rest');
});

test('ruler numbers keep apart, without a sign, whatever the view', async () => {
  // The first two numbers of a label's transform are its place. A label is crowded if an earlier
  // one is less than 10 pixels away. More than five must be there, or an empty grid would pass.
  // The backslashes are doubled because the code is inside a string.
  const close = await run(`[[1, -1.2, .9], [0, 0, 1], [1, -.02, .3], [-1, .7, .05]].map(dir => {
    v.setBodies([]); v.fit(dir); v.tick(); v.zoomAt(600, 400, 1.6); v.tick();
    const labels = [...document.querySelectorAll('#gridlabels span')].filter(span => !span.hidden);
    const places = labels.map(span => span.style.transform.match(/-?[\\d.]+/g).map(Number));
    const crowded = places.filter(([x, y], i) => places.some(([u, w], j) => j < i && Math.hypot(x - u, y - w) < 10));
    return [labels.length > 5, labels.every(span => /^[\\d.]+$/.test(span.textContent)), crowded.length];
  })`);
  expect(close).toEqual(Array(4).fill([true, true, 0]));
  // They go with the grid, even while the camera rests.
  await run('v.grid.visible = false; v.tick()');
  // The labels are removed and not just hidden, without a move of the camera to set it off.
  expect(await page.$$('#gridlabels span')).toEqual([]);
  await run('v.grid.visible = true');
});
