// What writes tags besides the coils of the ladder.
import { fbdTags } from '../../fbd/check';
import { tagsOf } from '../../plcst';
import { stepName } from '../../sfc/chart';
import { ladders, sheetsOf } from '../project';
import type { ControlProject } from '../types';
import { machineTags } from './screens';
import { textPrograms } from './tag-list';

const OPERATED = ['button', 'sw', 'slider', 'entry'];

/** As written: the tags that something other than a ladder coil turns on. */
export function writtenElsewhere(project: ControlProject): string[] {
  const names = [
    'S',
    'CLK',
    ...sheetsOf(project, 'hmi').flatMap(sheet =>
      sheet.widgets.map(w => OPERATED.includes(w.type) && w.tag?.toUpperCase()),
    ),
    ...sheetsOf(project, 'fbd')
      .flatMap(fbdTags)
      .map(use => use.write && use.name),
    ...sheetsOf(project, 'sfc').flatMap(chart => chart.steps.map(stepName)),
    ...textPrograms(project).flatMap(({ ast }) =>
      tagsOf(ast).map(use => ('call' in use ? use.first : use.write && use.name)),
    ),
    ...ladders(project).flatMap(sheet => Object.values(sheet.cells).map(e => e.dest)),
    ...sheetsOf(project, 'machine').flatMap(sheet =>
      machineTags(sheet).map(use => use.dir !== 'out' && use.name),
    ),
  ];
  return names.filter(name => typeof name === 'string');
}
