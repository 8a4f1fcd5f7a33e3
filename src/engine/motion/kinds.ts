// How two parts of an assembly can be held together.

export type JointKind =
  'rigid' | 'revolute' | 'slider' | 'cylindrical' | 'pinslot' | 'planar' | 'ball' | 'path';

export type ConstraintKind = 'align' | 'angle' | 'center' | 'tangent' | 'width';
