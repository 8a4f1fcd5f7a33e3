// The catalog parts that were chosen for devices. They are stored by tag, and go with the device that has it.
import { addTo } from '../../../base/maps';
import {
  type ControlProject,
  devicesOf,
  highOverload,
  isHardware,
  type Motor,
  secondStarter,
  sheetsOf,
  writesItsTag,
} from '../../controls';
import { motorsOf } from '../motors/motor';

/** What parts are chosen for, each at its place in the list; the tag is empty where there is none. */
const devicesOfMotor = (motor: Motor): [tag: string, kind: string][] => {
  const { starter, vfd, ol, prot, fuseTag, disc } = motor;
  return [
    [starter, vfd ? 'drive' : 'starter'],
    [secondStarter(motor), 'starter'],
    [vfd ? '' : ol, 'overload'],
    [highOverload(motor), 'overload'],
    [prot === 'none' ? '' : fuseTag, prot],
    [disc, 'disconnect'],
  ];
};

export const partTags = (motor: Motor): string[] => devicesOfMotor(motor).map(([tag]) => tag);

const LADDER = 'ladder';

/** By tag: the motors that have it, and as what, else `LADDER` alone. A contact only asks for a tag. */
function ownersOf(project: ControlProject): Map<string, string[]> {
  const owners = new Map<string, string[]>();
  for (const motor of motorsOf(project))
    for (const [tag, kind] of devicesOfMotor(motor)) addTo(owners, tag, `${motor.id} ${kind}`);
  for (const { e } of devicesOf(project))
    if (!owners.has(e.tag) && (writesItsTag(e) || isHardware(e))) owners.set(e.tag, [LADDER]);
  return owners;
}

/**
 * Once a device is renamed: it keeps the part chosen for it, and its place on the back panel. A motor that still has the
 * old name has them, too.
 */
export function keepPart(project: ControlProject, before: string, after: string): void {
  if (!before || !after || before === after) return;
  const owners = ownersOf(project).get(before) ?? [];
  if (owners.some(owner => owner !== LADDER)) return;
  const part = project.partsByTag?.[before];
  // The old name loses it by `watchParts`, unless another device on the ladder has that name.
  if (part) project.partsByTag![after] ??= part;
  for (const { place = {} } of sheetsOf(project, 'layout')) {
    if (!place[before]) continue;
    place[after] ??= place[before];
    delete place[before];
  }
}

const share = (some: string[], others: string[] = []): boolean => some.some(id => others.includes(id));

/** Call it before a change, and what it answers afterwards: the parts of devices that are gone then go as well. */
export function watchParts(project: ControlProject): () => void {
  let before = ownersOf(project);
  return () => {
    const now = ownersOf(project);
    for (const tag of Object.keys(project.partsByTag ?? {})) {
      const [had, have = []] = [before.get(tag), now.get(tag)];
      // A coil on the ladder that gets its motor is still the same contactor.
      const stays = !had || share(had, have) || (had[0] === LADDER && have.length);
      if (!stays) delete project.partsByTag![tag];
    }
    before = now;
  };
}

/** Choosing a part takes no undo step, so it outlasts one; a device that undo brings back has the part that it had. */
export function restoreParts(now: ControlProject, restored: ControlProject): void {
  if (!now.partsByTag && !restored.partsByTag) return;
  const [present, back] = [ownersOf(now), ownersOf(restored)];
  const returns = (tag: string) => back.has(tag) && !share(back.get(tag)!, present.get(tag));
  const leaves = (tag: string) => present.has(tag) && !back.has(tag);
  restored.partsByTag = Object.fromEntries([
    ...Object.entries(now.partsByTag ?? {}).filter(([tag]) => !returns(tag) && !leaves(tag)),
    ...Object.entries(restored.partsByTag ?? {}).filter(([tag]) => returns(tag)),
  ]);
}
