import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, test } from 'vitest';
import { type Program, startProgram } from '../program';
import { asUser } from '../user';
let program: Program;
const { script, run } = asUser(() => program);
beforeAll(async () => {
  program = await startProgram({ files: { 'a.dxf': readFileSync('/tmp/cadx/shop/flansch-r12.dxf'), 'b.dxf': readFileSync('/tmp/cadx/shop/flansch-2010.dxf') } });
});
afterAll(() => program?.stop());
test('look', async () => {
  await program.page.setViewport({ width: 1500, height: 900 });
  for (const n of ['a', 'b']) {
    await script(`await kn.draftingOpen(${JSON.stringify(join(program.home, n + '.dxf'))})`);
    console.log(await run(`[...document.querySelectorAll('.toast')].map(t=>t.textContent).join(' || ')`));
    await new Promise(r => setTimeout(r, 500));
    await program.page.screenshot({ path: `/tmp/cadx/shop/${n}.png` });
  }
}, 120000);
