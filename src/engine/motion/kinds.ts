// How two parts of an assembly can be held together.

/** What the second part may do at a joint of each kind. */
export const JOINTS = {
  rigid: {},
  revolute: { turns: true },
  slider: { slides: true },
  cylindrical: { turns: true, slides: true },
  pinslot: { turns: true, slides: true },
  planar: { slides: true },
  ball: { turns: true },
  path: { slides: true },
} satisfies Record<string, Freedom>;

interface Freedom {
  turns?: boolean;
  slides?: boolean;
}

export type JointKind = keyof typeof JOINTS;

const freedomOf = (kind: string): Freedom => (Object.hasOwn(JOINTS, kind) ? JOINTS[kind as JointKind] : {});

export const turns = (kind: string): boolean => !!freedomOf(kind).turns;
export const slides = (kind: string): boolean => !!freedomOf(kind).slides;

export type ConstraintKind = 'align' | 'angle' | 'center' | 'tangent' | 'width';
