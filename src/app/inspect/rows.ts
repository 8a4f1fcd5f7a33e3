// The rows of the browser's Analysis folder.
import { ask } from '../../ui/messages';
import type { Row } from '../browser/row';
import { openCommand, renderDialog } from '../commands';
import { displayFaceGroups, drawBrowser } from '../document/hooks';
import { groups, item } from '../shell/menu-items';
import { A } from '../state';
import { applyAnalyses } from './analyses';
import { applySections } from './sections';
import type { AnalysisEntry, AnalysisKind, SectionEntry } from './state';

export const analysisRows = (): Row[] => [...A.sections.map(sectionRow), ...A.analyses.map(analysisRow)];

function changed(apply: () => void): void {
  apply();
  displayFaceGroups();
  drawBrowser();
}

const sectionRow = (section: SectionEntry): Row => ({
  label: section.name,
  icon: 'section',
  eye: {
    hidden: !section.on,
    flip() {
      for (const other of A.sections) other.on = other === section && !other.on;
      changed(applySections);
    },
  },
  menu() {
    const remove = () => {
      A.sections = A.sections.filter(other => other !== section);
      changed(applySections);
    };
    return [item('Delete', remove, 'delete')];
  },
});

const COMMANDS: Record<AnalysisKind, string> = {
  comb: 'curvcomb',
  zebra: 'zebra',
  curv: 'curvmap',
  env: 'envmap',
  minrad: 'minrad',
  draft: 'draftan',
};
const ICONS: Partial<Record<AnalysisKind, string>> = { zebra: 'zebra', draft: 'draftan' };

function analysisRow(entry: AnalysisEntry): Row {
  const icon = ICONS[entry.kind] ?? 'curvcomb';
  const remove = () => {
    A.analyses = A.analyses.filter(other => other !== entry);
    changed(applyAnalyses);
  };
  const edit = () => {
    openCommand(COMMANDS[entry.kind]);
    remove();
    Object.assign(A.cmd!.values, entry.cfg);
    A.cmd!.edited = entry;
    renderDialog();
    A.cmd!.update();
  };
  const rename = async () => {
    entry.name = (await ask('Name', entry.name)) || entry.name;
    drawBrowser();
  };
  const flip = () => {
    entry.on = !entry.on;
    changed(applyAnalyses);
  };
  return {
    label: entry.name,
    icon,
    eye: { hidden: !entry.on, flip },
    menu: () =>
      groups([item('Edit Analysis', edit, icon)], [item('Delete', remove, 'delete'), item('Rename', rename)]),
  };
}
