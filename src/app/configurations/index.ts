// Configurations in the window: their commands, and their part in every rebuild and in scripts.
import { addCommands } from '../commands/table';
import { applyConfiguration, designChanged } from '../document/hooks';
import { addScriptServices } from '../script-services';
import { setTabs } from '../shell/toolbar/toolbar';
import { A } from '../state';
import './configurations.css';
import { configExportAll } from './export-all';
import { configAddColumn, renderConfigTable, showConfigTable } from './panel';
import { configRulesModal } from './rules-dialog';
import { configTableCSV, configTableFromCSV } from './spreadsheet';
import { applyConfig, ensureTable, forgetApplied } from './table';

declare module '../script-services' {
  interface ScriptServices {
    configTableCSV: typeof configTableCSV;
    configTableFromCSV: typeof configTableFromCSV;
    configExportAll: typeof configExportAll;
  }
}
addScriptServices({ configTableCSV, configTableFromCSV, configExportAll });

applyConfiguration.fill(() => {
  applyConfig();
  // Scripts and the window of parameters change the table too. Later: a variant that is being exported is not to be shown.
  if (A.configOpen) queueMicrotask(renderConfigTable);
});

designChanged.push(() => {
  forgetApplied();
  renderConfigTable();
  if (globalThis.document) setTabs('model');
});

function configure(on: boolean): void {
  A.configMode = on;
  setTabs('model');
}

function display(open: boolean): void {
  ensureTable();
  showConfigTable(open);
}

addCommands({
  config: {
    name: 'Configure',
    run() {
      display(true);
      configure(true);
    },
  },
  configtable: { name: 'Display Configuration Table', run: () => display(!A.configOpen) },
  finishconfig: { name: 'Finish Configure', icon: 'finish', run: () => configure(false) },
  cfgparam: { name: 'Configure Parameter', icon: 'params', run: () => configAddColumn('param') },
  cfgfeature: {
    name: 'Configure Feature Suppression',
    icon: 'config',
    run: () => configAddColumn('suppress'),
  },
  cfgappearance: {
    name: 'Configure Appearance',
    icon: 'appearance',
    run: () => configAddColumn('appearance'),
  },
  cfgvisible: { name: 'Configure Visibility', icon: 'eye', run: () => configAddColumn('visible') },
  configrules: { name: 'Create Configuration Rules', run: configRulesModal },
});
