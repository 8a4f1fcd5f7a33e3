// What the 3D view does in every moment of work: what lies under the pointer, and bodies after a rebuild.
import { afterAll, test } from 'vitest';
import { closePages, openPage } from '../../tests/browser';
import { ms, report } from '../measure';

afterAll(closePages);

test('500 bodies of 2,000 triangles', async () => {
  const page = await openPage();
  const times: Record<string, number[]> = await page.evaluate(async () => {
    document.body.innerHTML =
      '<div id="view" style="position: absolute; width: 1200px; height: 700px"></div><div id="cube"></div>';
    const { Viewer } = await load('/src/viewer/index.ts');
    const viewer = new Viewer(document.getElementById('view')!, document.getElementById('cube')!);

    const COLUMNS = 25;
    const ROWS = 40;
    /** A barrel, closed around and open above and below, with an edge along every tenth row and column. */
    const barrel = (n: number) => {
      const at = (i: number, j: number) => {
        const a = (2 * Math.PI * i) / COLUMNS;
        const r = 6 + 2 * Math.sin((Math.PI * j) / ROWS);
        return [20 * (n % 25) + r * Math.cos(a), 20 * Math.floor(n / 25) + r * Math.sin(a), (20 * j) / ROWS];
      };
      const vertices: number[] = [];
      const normals: number[] = [];
      const triangles: number[] = [];
      const lines: number[] = [];
      const edgeGroups: any[] = [];
      for (let j = 0; j <= ROWS; j++) {
        for (let i = 0; i < COLUMNS; i++) {
          vertices.push(...at(i, j));
          normals.push(Math.cos((2 * Math.PI * i) / COLUMNS), Math.sin((2 * Math.PI * i) / COLUMNS), 0);
          if (j === ROWS) continue;
          const [a, b] = [j * COLUMNS + i, j * COLUMNS + ((i + 1) % COLUMNS)];
          triangles.push(a, b, b + COLUMNS, a, b + COLUMNS, a + COLUMNS);
        }
      }
      for (let j = 0; j <= ROWS; j += 10) {
        edgeGroups.push({ start: lines.length / 3, count: 2 * COLUMNS, edgeId: j });
        for (let i = 0; i < COLUMNS; i++) lines.push(...at(i, j), ...at(i + 1, j));
      }
      const faceGroups = Array.from({ length: 20 }, (_, k) => ({ start: 300 * k, count: 300, faceId: k }));
      return {
        key: `b${n}`,
        name: `Body${n}`,
        meshData: { vertices, normals, triangles, faceGroups },
        edgeData: { lines, edgeGroups },
        edgeMids: new Map(),
        faces: new Map(),
      };
    };
    const time = (run: () => void) => {
      const begun = performance.now();
      run();
      return performance.now() - begun;
    };

    const list = Array.from({ length: 500 }, (_, n) => barrel(n));
    const first = time(() => viewer.setBodies(list));
    viewer.animDur = 0;
    viewer.fit([1, -1.2, 0.9]);
    viewer.tick();
    const hover = Array.from({ length: 400 }, (_, i) =>
      time(() => viewer.pick(20 + ((i * 37) % 1160), 20 + ((i * 53) % 660))),
    );
    const rebuild = Array.from({ length: 21 }, (_, i) => {
      list[i * 9] = barrel(i * 9);
      return time(() => viewer.setBodies(list));
    });
    return { first: [first], hover, rebuild };
  });
  const row = (what: string, list: number[]) => {
    list.sort((a, b) => a - b);
    report(what, ms(list[list.length >> 1]), `longest ${ms(list.at(-1)!)}`);
  };
  row('shown for the first time', times.first);
  row('what lies under the pointer', times.hover);
  row('a rebuild that changes one body', times.rebuild);
});
