// The Tool Library window. It works on a copy until a button keeps it.
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { row, table } from '../../../app/reports/report';
import { A } from '../../../app/state';
import { defaultTools, highestNumber } from '../../../engine/cam/sample-tools';
import { HOLDERS, POINTED, TOOL_TYPES, type ToolKind } from '../../../engine/cam/tools';
import type { CamTool } from '../../../engine/cam/types';
import { closeModal } from '../../../ui/messages';
import { redraw } from '../changes';
import { invalidate } from '../generation';
import { camTools, saveTools } from '../library';
import { button, camWindow, chooser } from './frame';

// biome-ignore format: a list
const COLUMNS = ['#', 'Type', 'Ø', 'Flutes', 'Flute len', 'Length', 'Corner R', 'Angle', 'Pitch', 'Holder', 'RPM', 'Feed', 'Plunge', 'Description', ''];

function entry(tool: CamTool, key: keyof CamTool) {
  const take = (event: Event) => {
    const { value } = event.target as HTMLInputElement;
    Object.assign(tool, {
      [key]: key === 'desc' ? value : Number.isFinite(Number(value)) ? Number(value) : 0,
    });
  };
  return html`<span class=${key === 'desc' ? 'well wide' : 'well'}><input spellcheck="false" .value=${live(String(tool[key] ?? 0))} @input=${take}></span>`;
}

function keepAndShow(tools: CamTool[]): void {
  saveTools(tools);
  redraw();
  toolLibraryModal();
}

export function toolLibraryModal(): void {
  const tools = structuredClone(camTools());
  const rows = tools.map(tool =>
    row([
      tool.n,
      chooser('Type', Object.entries(TOOL_TYPES), tool.type, type => (tool.type = type as ToolKind)),
      ...(['dia', 'flutes', 'fluteLength', 'length', 'cornerR'] as const).map(key => entry(tool, key)),
      entry(tool, POINTED[tool.type] ? 'tipAngle' : 'taperAngle'),
      entry(tool, 'pitch'),
      chooser('Holder', Object.entries(HOLDERS), tool.holder ?? '', holder => (tool.holder = holder)),
      ...(['rpm', 'feed', 'plunge', 'desc'] as const).map(key => entry(tool, key)),
      html`<button class="ibtn" title="Delete" @click=${() => keepAndShow(tools.filter(other => other !== tool))}>✕</button>`,
    ]),
  );
  const added = () => ({
    ...defaultTools()[0],
    id: `tool${Date.now()}`,
    n: highestNumber(tools) + 1,
    desc: 'New tool',
  });
  const ok = () => {
    saveTools(tools);
    closeModal();
    invalidate(A.cam.setups.flatMap(({ ops }) => ops));
    redraw();
  };
  const buttons = [
    button('New Tool', () => keepAndShow([...tools, added()])),
    button('Restore Sample Library', () => keepAndShow(defaultTools())),
    button('OK', ok, 'primary'),
  ];
  camWindow('Tool Library', table(COLUMNS, rows), buttons, 'cam-tools');
}
