// Looks and pictures as a user makes them.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Program, startProgram } from '../program';
import { asUser } from '../user';

let program: Program;
const { script, run, command, press, type, said } = asUser(() => program);
beforeAll(async () => {
  program = await startProgram();
  await run('__V.animDur = 0; __V.sharpness = 0.25');
  await script('kn.newDocument(); kn.box(10, 10, 10)');
});
afterAll(() => program?.stop());

const selectBody = () => run(`__A.selection = [{ kind: 'body', body: __A.result.bodies[0].key }]`);

test('a script renders glass with the look on for that one picture', async () => {
  const failures: string[] = [];
  program.page.on('console', message => /shader/i.test(message.text()) && failures.push(message.text()));
  const path = join(program.home, 'shot.JPEG');
  await script(`kn.appearance(0, 'Glass - Clear'); await kn.render(${JSON.stringify(path)}, 160, 90)`);
  expect(await run('__V.bodies[0].look.opacity')).toBe(0.3);
  expect(readFileSync(path).subarray(0, 2).toString('hex')).toBe('ffd8');
  expect([await run('[__A.inCanvas, __V.renderCfg]'), failures]).toEqual([[false, null], []]);
});

test('a material of one’s own is added, given to a body and weighed', async () => {
  await command('managemat');
  await program.page.waitForSelector('.materials');
  await program.page.type('#modal [placeholder^="e.g."]', 'Slate');
  await program.page.type('#modal [placeholder="2.70"]', '2,5\n');
  await said('Added Slate');
  await press('Close');
  await selectBody();
  await command('material');
  await type('q', 'SLA');
  await program.page.click('#dialog .item');
  await press('Close');
  await command('bom');
  await program.page.waitForSelector('.bom ::-p-text(2.50 g)');
  await press('Close');
});

test('the scene is previewed without being written; Cancel keeps only the chosen environment', async () => {
  await run(`__setWs('render')`);
  expect(await run('__V.camera.fov')).toBeCloseTo(26.99, 2);
  await command('scenesettings');
  await type('brightness', '3');
  await program.page.waitForFunction('__V.renderCfg.brightness === 3');
  expect(await run('__A.scene')).toBeNull();
  await press('Environment Library');
  await press('Snowfield');
  await press('Cancel');
  expect(await run('[__V.renderCfg, __A.scene]')).toMatchObject(
    Array(2).fill({ brightness: 1, environment: 'Snowfield' }),
  );
});

test('a texture is placed live, and stored by OK alone', async () => {
  await selectBody();
  await command('appearance');
  await type('q', 'oak');
  await press('Oak');
  await press('Close');
  for (const [button, size] of [
    ['Cancel', 200],
    ['OK', 50],
  ] as const) {
    await selectBody();
    await command('texmap');
    await type('scale', '50');
    await program.page.waitForFunction('__V.bodies[0]._mat.userData.tp.tpScale.value === 50');
    await press(button);
    expect(await run('__V.bodies[0]._mat.userData.tp.tpScale.value')).toBe(size);
  }
});

test('a still goes into the gallery, which closes with its last picture', async () => {
  await command('render');
  await program.page.select('#dialog [data-key=size] select', 'custom');
  await type('w', '200');
  await type('h', '100');
  await program.page.click('#dialog .primary');
  await program.page.waitForFunction(`document.querySelector('.gallery > img')?.naturalWidth === 200`);
  await press('Delete');
  expect(await run(`[__A.renders.length, !!document.querySelector('#modal')]`)).toEqual([0, false]);
});

test('preferences set the scene of a new design, not of the open one', async () => {
  await run(`localStorage.setItem('kelderon.prefs2', '{"rn.env":"Warm Light","rn.brightness":500}')`);
  await run('__T.loadDoc(__T.docJSON())');
  expect(await run('__V.renderCfg.environment')).toBe('Snowfield');
  await script('kn.newDocument()');
  expect(await run('__V.renderCfg')).toMatchObject({
    environment: 'Warm Light',
    brightness: 0.5,
    bgColor: '#b2b2b2',
  });
});

test('the ground stays below a part that a storyboard moves down, and comes back with it', async () => {
  await run(`__setWs('animation')`);
  await script('kn.newDocument(); kn.box(10, 10, 10)');
  await command('incanvas');
  const floor = '__V.ground.position.z';
  await script('kn.animTransform(0, [0, 0, -40]); kn.animSeek(9)');
  await program.page.waitForFunction(`${floor} < -40`);
  await script('kn.animSeek(0)');
  await program.page.waitForFunction(`${floor} > -1`);
});
