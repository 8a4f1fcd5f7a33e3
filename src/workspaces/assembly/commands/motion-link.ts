// The Motion Link dialog. A link is no feature: it only acts on joints that are driven.
import { addCommands, command } from '../../../app/commands/table';
import { recordExprs } from '../../../app/commands/dialog/numbers';
import type { Command, Option } from '../../../app/commands/types';
import { changeTree } from '../../../app/document/title';
import { A } from '../../../app/state';
import { LINKS, whyStill } from '../../../engine/motion/links';
import type { MotionLink } from '../../../engine/motion/types';
import { toast } from '../../../ui/messages';
import { jointLabel, camTable, ownJoints } from '../motion/drives';

type Kind = MotionLink['kind'];
type LinkValues = Required<Omit<MotionLink, 'id' | 'table' | 'exprs'>>;

const teeth = (given: number, otherwise: number) => Math.max(1, given || otherwise);

const KINDS: Record<Kind, { does: string; own(v: LinkValues): Partial<MotionLink> }> = {
  ratio: { does: 'Joint 2 moves by the ratio times joint 1.', own: () => ({}) },
  gear: {
    does: 'Gear 2 turns z1/z2 as far as gear 1, the opposite way (the same way for a ring gear). For Toolbox gears: pitch diameter = module × teeth.',
    own: ({ z1, z2, internal }) => ({ z1: teeth(z1, 20), z2: teeth(z2, 40), internal }),
  },
  rack: {
    does: 'The rack slides π × pitch diameter per turn of the pinion.',
    own: ({ pitchDia, from }) => ({ pitchDia: pitchDia || 40, from }),
  },
  screw: {
    does: 'The nut slides one lead per turn of the screw.',
    own: ({ lead, from }) => ({ lead: lead || 2, from }),
  },
  cam: {
    does: "The follower slider rides on the cam's outline as the cam turns (flat-faced follower).",
    own: ({ j1, j2 }) => ({ table: camTable(j1, j2) }),
  },
};

const kindOf = (id: string): string => ownJoints().find(joint => joint.id === id)?.kind ?? 'rigid';

const FIRST: Partial<Record<Kind, string>> = { cam: 'Cam (revolute joint)', rack: 'Driving joint' };
const is =
  (...kinds: Kind[]) =>
  (v: LinkValues) =>
    kinds.includes(v.kind);
const joints = () => ownJoints().map((joint): Option => [joint.id, jointLabel(joint)]);

function addLink(cmd: Command<LinkValues>): boolean {
  const v = cmd.values;
  const { kind, j1, j2, reverse } = v;
  if (!j1 || !j2 || j1 === j2) {
    toast('Pick two different joints');
    return false;
  }
  const why = whyStill(v, [kindOf(j1), kindOf(j2)]);
  if (why) {
    toast(why, 'err');
    return false;
  }
  try {
    const link: MotionLink = {
      id: A.nid('ml'),
      kind,
      j1,
      j2,
      ratio: v.ratio || 1,
      reverse,
      ...KINDS[kind].own(v),
    };
    const exprs = recordExprs(cmd as Command, link);
    if (exprs) link.exprs = exprs;
    changeTree(() => A.motionLinks.push(link));
  } catch (error) {
    toast((error as Error).message, 'err');
    return false;
  }
  toast('Motion link added — drive joint 1 and joint 2 follows');
  return true;
}

const motionlink = command<LinkValues>({
  refusal: () =>
    ownJoints().length < 2 ? 'Motion Link needs two moving joints (Revolute, Slider, Cylindrical…)' : null,
  defaults() {
    const [j1 = '', j2 = j1] = ownJoints().map(joint => joint.id);
    const sizes = { ratio: 1, z1: 20, z2: 40, pitchDia: 40, lead: 2 };
    return { kind: 'ratio', j1, j2, ...sizes, reverse: false, internal: false, from: 'angle' };
  },
  // biome-ignore format: a field a line
  fields: () => [
    { key: 'kind', type: 'select', label: 'Type', options: Object.entries(LINKS) },
    { key: 'j1', type: 'select', label: v => FIRST[v.kind] ?? 'Joint 1', options: joints() },
    { key: 'j2', type: 'select', label: v => (v.kind === 'cam' ? 'Follower (slider joint)' : 'Joint 2'), options: joints() },
    { key: 'ratio', type: 'number', label: 'Ratio (joint 2 per unit of joint 1)', unit: '×', zero: 1, when: is('ratio') },
    { key: 'z1', type: 'number', label: 'Teeth on gear 1', step: 1, zero: 20, when: is('gear') },
    { key: 'z2', type: 'number', label: 'Teeth on gear 2', step: 1, zero: 40, when: is('gear') },
    { key: 'internal', type: 'check', label: 'Internal (ring) gear — same direction', when: is('gear') },
    { key: 'pitchDia', type: 'number', label: 'Pinion Pitch Diameter', zero: 40, when: is('rack') },
    { key: 'lead', type: 'number', label: 'Lead (travel per turn)', zero: 2, when: is('screw') },
    { key: 'from', type: 'select', label: 'Joint 1 is the', when: is('rack', 'screw'),
      options: [['angle', 'Rotating part'], ['dist', 'Sliding part']] },
    { key: 'reverse', type: 'check', label: 'Reverse' },
    { key: 'info', type: 'info', text: ({ values }) => KINDS[values.kind].does },
  ],
  onOk: addLink,
});

addCommands({ motionlink });
