// The size of the whole page, which the host scales; without a host that can, nothing here acts.
import type { UiZoomState } from '../../../contract/bridge';
import { clamp } from '../../base/numbers';
import type { MenuItem } from '../../ui/menu';
import { toast } from '../../ui/messages';
import { A } from '../state';
import { readStore, writeStore } from './store';

const UI_SIZES = [0.75, 0.8, 0.85, 0.9, 0.95, 1, 1.1, 1.2, 1.3, 1.5];
const NAMED: [string, number][] = [
  ['Smaller', 0.8],
  ['Small', 0.9],
  ['Normal', 1],
  ['Large', 1.1],
  ['Larger', 1.25],
];
const percent = (factor: number) => `${Math.round(factor * 100)}%`;

export async function uiSize(
  value: 'auto' | number | null = stored(),
  quiet = true,
): Promise<UiZoomState | null | undefined> {
  const host = globalThis.kelderonHost;
  if (!host?.uiZoom) return undefined;
  if (typeof value === 'number') A.uiZoom.factor = value;
  const answer = await host.uiZoom(value).catch(() => null);
  if (!answer) return undefined;
  const want = value === 'auto' || value === null ? 'auto' : answer.factor;
  A.uiZoom = { want, ...answer };
  writeStore('uiZoom', String(want));
  setTimeout(() => {
    A.viewer?.resize();
    dispatchEvent(new Event('resize'));
  }, 60);
  if (!quiet) {
    const fits = want === 'auto' ? ' (fits this screen)' : '';
    toast(`Interface size ${percent(answer.factor)}${fits}. Ctrl 0 goes back to automatic.`);
  }
  return answer;
}

function stored(): 'auto' | number {
  const factor = Number(readStore('uiZoom'));
  return factor > 0 ? factor : 'auto';
}

/** One step smaller (-1) or larger (+1). */
export function uiSizeStep(direction: -1 | 1): void {
  const found = UI_SIZES.findIndex(size => size >= A.uiZoom.factor - 0.001);
  const now = found < 0 ? UI_SIZES.length - 1 : found;
  uiSize(UI_SIZES[clamp(now + direction, 0, UI_SIZES.length - 1)], false);
}

export function uiSizeMenu(): MenuItem[] {
  const { want, auto } = A.uiZoom;
  const choice = (label: string, size: 'auto' | number, check: boolean) => ({
    label,
    check,
    run: () => void uiSize(size, false),
  });
  return [
    choice(`Automatic (fits this screen: ${percent(auto)})`, 'auto', want === 'auto'),
    '-',
    ...NAMED.map(([name, size]) =>
      choice(`${name}  ${percent(size)}`, size, want !== 'auto' && Math.abs(want - size) < 0.001),
    ),
  ];
}
