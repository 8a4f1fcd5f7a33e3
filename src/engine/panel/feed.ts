// What feeds the rails of the ladder: one answer for the power sheet, the wire list, the terminals and the parts list.
import { type ControlProject, type ControlTransformer, partsOf, sheetsOf } from '../controls';
import { transformersOf } from './motors/motor';
import { voltsIn } from './ratings';

/** The fuse in the transformer's secondary. */
export const CONTROL_FUSE = 'FU-X1';
const POWER_SUPPLY = 'PS1';
/** What common power supplies take. */
const [LEAST_IN, MOST_IN] = [85, 264];

export interface Feed {
  xfmr?: ControlTransformer;
  /** Between the transformer and the rails, where these carry a direct voltage. */
  supply?: string;
}

export const isDirect = ({ voltage }: ControlProject): boolean => /DC|[=⎓]/i.test(voltage);

export function feedOf(project: ControlProject): Feed {
  const [xfmr] = transformersOf(project);
  const hasSupply = isDirect(project) && (xfmr || partsOf(project).points.length > 0);
  return { xfmr, ...(hasSupply && { supply: POWER_SUPPLY }) };
}

/** The supply of a panel with its label: that of the rails, else the one that a controller brings along. */
export function powerSupplyOf(project: ControlProject): { tag: string; label: string } | undefined {
  if (feedOf(project).supply) return { tag: POWER_SUPPLY, label: project.voltage };
  return partsOf(project).points.length ? { tag: POWER_SUPPLY, label: '24 VDC' } : undefined;
}

/** From where each rail gets its voltage. */
export function railSources(project: ControlProject): { railL?: string; railR?: string } {
  const { xfmr, supply } = feedOf(project);
  if (supply) return { railL: `${supply}:+`, railR: `${supply}:-` };
  return xfmr ? { railL: `${CONTROL_FUSE}:2`, railR: `${xfmr.tag}:X2` } : {};
}

/** The wires between the transformer and what it feeds. */
export function feedWires(project: ControlProject): { wire: string; ends: string[] }[] {
  const { xfmr, supply } = feedOf(project);
  if (!xfmr) return [];
  const fused = [`${xfmr.tag}:X1`, `${CONTROL_FUSE}:1`];
  if (!supply) return [{ wire: `${project.railL}A`, ends: fused }];
  return [
    { wire: 'AC1A', ends: fused },
    { wire: 'AC1', ends: [`${CONTROL_FUSE}:2`, `${supply}:L`] },
    { wire: 'AC2', ends: [`${xfmr.tag}:X2`, `${supply}:N`] },
  ];
}

/** A transformer stays as it was typed when the control voltage changes. */
export function feedIssues(project: ControlProject): { msg: string }[] {
  const { xfmr, supply } = feedOf(project);
  const given = (xfmr?.sec ?? '').split('/').map(Number).filter(Boolean);
  const wanted = voltsIn(project.voltage);
  if (!xfmr || !given.length || !wanted) return [];
  const fits = (volts: number) =>
    supply ? volts >= LEAST_IN && volts <= MOST_IN : Math.abs(volts - wanted) <= 0.1 * wanted;
  if (given.some(fits)) return [];
  const need = supply ? `${supply} takes 100 to 240 V AC` : `the control voltage is ${project.voltage}`;
  // Most who write "24 V" mean a direct voltage.
  const direct =
    /[AD]C/i.test(project.voltage) || wanted > 60 ? '' : `, or write ${wanted} VDC for a power supply`;
  return [
    { msg: `${xfmr.tag} gives ${xfmr.sec} V, and ${need}: change its secondary on the power sheet${direct}` },
  ];
}

/** A motor of 460 V runs on 480 V, and on 400 V, for which the tables have none. */
const MOST_OFF = 0.17;

/** Motors and transformers stay as they were when the supply is written anew, and the other way round. */
export function supplyIssues(project: ControlProject): { msg: string }[] {
  return sheetsOf(project, 'power').flatMap(({ name, supply, motors, xfmr }) => {
    // "208Y/120 V, 60 Hz" has two voltages.
    const given = (supply.match(/\d{3,}/g) ?? []).map(Number);
    const fits = (volts: number) => given.some(one => Math.abs(volts - one) <= MOST_OFF * one);
    const made = motors.map(({ tag, volts }) => ({ tag, volts: [Number(volts)] }));
    if (xfmr.on) made.push({ tag: xfmr.tag || 'T1', volts: xfmr.pri.split('/').map(Number) });
    const wrong = made.filter(({ volts }) => given.length && volts.every(one => one > 0 && !fits(one)));
    return wrong.map(({ tag, volts }) => ({
      msg: `${tag} is made for ${volts.join('/')} V, and ${name} has ${supply}: change it, or the supply in Drawing Properties`,
    }));
  });
}
