// Assemblies are built and moved in the design workspace; this folder brings their commands.
import { held } from '../../app/document/design-file/part';
import type { Manifest } from '../../app/workspace/types';
import { readLinks, readStudy } from '../../engine/motion/read';
import './state';

export const manifest: Manifest = {
  id: 'assembly',
  features: ['joint', 'jointorigin', 'constraint', 'dupjoints', 'rigidgroup', 'ucs', 'arrange'],
  commands: {
    component: 'New Component',
    arrange: 'Arrange',
    allcontact: ['Enable All Contact', 'joint'],
    contactsets: ['Enable Contact Sets', 'joint'],
    compfrombodies: ['Create Components from Bodies', 'component'],
    compcolors: 'Display Component Colors',
    joint: 'Joint',
    asbuilt: 'As-Built Joint',
    jointorigin: 'Joint Origin',
    constrain: 'Constrain Components',
    alignc: 'Align Constraint',
    anglec: 'Angle Constraint',
    centerc: 'Center Constraint',
    tangentc: 'Tangent Constraint',
    widthc: 'Width Constraint',
    dupjoints: 'Duplicate With Joints',
    insertcomp: 'Insert Component',
    motionlink: 'Motion Link',
    motionstudy: 'Motion Study',
    drive: 'Drive Joints',
    ucs: 'User Coordinate System',
    capture: 'Capture Position',
    revert: 'Revert',
    rigid: 'Rigid Group',
  },
  document: {
    motionLinks: held('motionLinks', () => [], readLinks),
    motionStudy: held('motionStudy', () => null, readStudy),
  },
  editor: () => import('./editor'),
};
