// Projects with motors, made the way the editor makes them.
import { type ControlProject, type Motor, newProject, sheetsOf } from '../controls';
import { drawControlRung, newPowerSheet, proposeMotor } from '.';

/** One power sheet with its transformer, and a rung for each motor that has a starter. */
export function withMotors(...motors: Partial<Motor>[]): ControlProject {
  const project = newProject();
  project.sheets.push(newPowerSheet());
  for (const more of motors) {
    const motor = { ...proposeMotor(project), ...more };
    sheetsOf(project, 'power')[0].motors.push(motor);
    if (!motor.vfd) drawControlRung(project, motor);
  }
  return project;
}

export const REVERSING = { kind: 'rev', starter2: 'MR1' };
export const TWO_SPEED = { kind: 'twospeed', starter2: 'MH1' };
