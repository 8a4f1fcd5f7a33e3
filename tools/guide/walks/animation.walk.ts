import { walk } from '../reader';

walk('animation', async you => {
  await you.script();
  await you.workspace('Animation');
  await you.tool('Auto Explode: One Level');
  await you.fill({ 'Explosion Scale': 3 });
  await you.ok();
  await you.look([1, -1.6, 0.8]);
  await you.picture('animation');
});
