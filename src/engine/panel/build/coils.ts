// Chosen relays, contactors and controllers that are made for another voltage than that of the rails.
import { groupBy } from '../../../base/maps';
import { listInWords } from '../../../base/words';
import { type ControlProject, devicesOf, partsOf, typeOf } from '../../controls';
import { isDirect } from '../feed';
import { voltsIn } from '../ratings';
import { PLC_TAG } from '../wiring/devices';
import { partFor } from './catalog';

/** "120 VAC", "24–240 V AC/DC" */
const BEHIND = /(?:(?<low>\d+) ?[–-] ?)?(?<high>\d+) ?V ?(?<current>AC\/DC|DC\/AC|UC|AC|DC)/gi;
/** "AC 230 V", "~48", "coil AC 230, 9 A". AC3 and AC-15 are kinds of loads. */
const AHEAD =
  /(?<!V ?)(?<current>\bAC\/DC|\bUC|\bAC|\bDC|~) ?(?:(?<low>\d+) ?[–-] ?)?(?<high>\d+)(?: ?V\b|(?<=[ ~]\d+)(?=\s*(?:[,;)]|$)))/gi;

/** What a description says of the voltage that works a part; a contactor's others are those of its contacts. */
function ratingsIn(desc: string, kind: string): RegExpMatchArray[] {
  if (!['cr', 'tr', 'plc'].includes(kind) && !(kind === 'cont' && /coil/i.test(desc))) return [];
  const found = [...desc.matchAll(BEHIND)];
  return found.length ? found : [...desc.matchAll(AHEAD)];
}

/** The parts stay as they were chosen when the control voltage changes. */
export function coilIssues(project: ControlProject): { msg: string }[] {
  const volts = voltsIn(project.voltage);
  if (!volts) return [];
  const fits = ({ groups }: RegExpMatchArray) => {
    const { low, high, current } = groups!;
    const isEither = current.length > 2 || /UC/i.test(current);
    return (
      volts >= 0.9 * Number(low ?? high) &&
      volts <= 1.1 * Number(high) &&
      (isEither || /DC/i.test(current) === isDirect(project))
    );
  };
  const fed = new Set(devicesOf(project).flatMap(({ e }) => (e.tag && typeOf(e.type).coil ? e.tag : [])));
  if (partsOf(project).points.length) fed.add(PLC_TAG);
  const chosen = groupBy([...fed], tag => partFor(project, tag));
  return [...chosen].flatMap(([part, tags]) => {
    const ratings = part ? ratingsIn(part.desc, part.kind) : [];
    if (!ratings.length || ratings.some(fits)) return [];
    const [names, are] = [listInWords(tags), tags.length > 1 ? 'are' : 'is'];
    return [
      {
        msg: `${names} ${are} made for ${ratings[0][0]} (${part!.pn || part!.desc}), and the control voltage is ${project.voltage}: choose another part in the Bill of Materials, or add yours to the Parts Catalog`,
      },
    ];
  });
}
