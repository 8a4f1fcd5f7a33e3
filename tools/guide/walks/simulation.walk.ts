import { walk } from '../reader';

walk('simulation', async you => {
  await you.script();
  await you.workspace('Simulation');
  await you.see('#dialog', 'Study Type');
  await you.ok();
  await you.look([-1, -1.2, 0.8]);
  await you.tool('Structural Constraints');
  await you.clickAt([0, 0, 30]);
  await you.ok();
  await you.look([1, -1.4, 0.9]);
  await you.tool('Structural Loads');
  await you.clickAt([80, 0, 4]);
  await you.fill({ 'Direction Type': 'Vectors (x, y, z)', Magnitude: 600 });
  await you.picture('simulation-load');
  await you.ok();
  await you.tool('Solve');
  await you.click('#dialog button', 'Solve');
  await you.see('#simLegend', 'Safety Factor');
  await you.tool('Stress');
  await you.ok();
  await you.picture('simulation');
  await you.tool('Finish Results');
});
