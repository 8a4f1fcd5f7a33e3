// DWG and DXF files into a drafting document. The library decodes them; here its model becomes ours.
import * as cad from '@node-projects/acad-ts';
import { clamp } from '../../base/numbers';
import { isShape } from '../draft/check';
import { blockNames, blocksUsed, newDraft, sameName, settleLayers, UNITS } from '../draft/document';
import type { DimStyle, Draft, DraftEntity, DraftLayer, DraftUnit } from '../draft/types';
import { unescaped } from './codes';
import { colorIn, entIn, type ImportContext, isInherited } from './read-entities';
import { xyOf } from './read-hatch';
import { type DraftReadResult, OWN_APP } from './types';
import { wholeDwg, wholeDxf } from './whole';

// The library gives all blocks one shared base point, and its DXF reader writes into it: the last
// block's would become everyone's. So each gets its own as it joins its record, before that is read.
const joining = Object.getOwnPropertyDescriptor(cad.BlockRecord.prototype, 'blockEntity')!;
Object.defineProperty(cad.BlockRecord.prototype, 'blockEntity', {
  ...joining,
  set(block: cad.Block) {
    if (block.basePoint === cad.XYZ_Zero) block.basePoint = new cad.XYZ(0, 0, 0);
    joining.set!.call(this, block);
  },
});

const [FROZEN, LOCKED] = [1, 4];

/** The DXF reader takes the negative colour of a layer that is off for a wrong one, and only says so. */
function layersOff(notes: string[]): Map<string, number> {
  const found = notes.map(note => /Wrong index (65\d{3}) for layer (.*)$/.exec(note));
  return new Map(found.flatMap(match => (match ? [[match[2], 65536 - Number(match[1])] as const] : [])));
}

function layerIn(layer: cad.Layer, off: Map<string, number>): DraftLayer {
  const color = colorIn(layer.color);
  return {
    name: unescaped(layer.name),
    color: typeof color === 'string' ? color : (off.get(layer.name) ?? color) || 7,
    lt: unescaped(layer.lineType?.name || 'Continuous'),
    on: layer.isOn && !(layer.layerFlags & FROZEN) && !off.has(layer.name),
    lock: !!(layer.layerFlags & LOCKED),
  };
}

function dimStyleIn({ header, dimensionStyles }: cad.CadDocument): DimStyle {
  const style =
    dimensionStyles?.tryGetValue(header?.currentDimensionStyleName ?? '') ?? [...(dimensionStyles ?? [])][0];
  if (!style) return newDraft().dim;
  return {
    h: style.textHeight || 2.5,
    arrow: style.arrowSize || 2.5,
    ext: style.extensionLineExtension ?? 1.25,
    off: style.extensionLineOffset ?? 0.625,
    gap: Math.abs(style.dimensionLineGap ?? 0.625),
    dec: clamp(style.decimalPlaces ?? 2, 0, 8),
    scale: style.scaleFactor > 0 ? style.scaleFactor : 1,
  };
}

function tablesIn(doc: cad.CadDocument, notes: string[]): Draft {
  const [D, off, { header }] = [newDraft(), layersOff(notes), doc];
  const lineTypes = [...(doc.lineTypes ?? [])]
    .filter(({ name }) => !isInherited(name))
    .map(({ name, segments }) => [unescaped(name), segments.map(({ length }) => length)]);
  const layers = [...(doc.layers ?? [])].map(layer => layerIn(layer, off));
  return {
    ...D,
    ...settleLayers(layers, unescaped(header?.currentLayerName ?? '0')),
    units: (Object.keys(UNITS) as DraftUnit[]).find(unit => UNITS[unit] === header?.insUnits) ?? 'mm',
    ltscale: Math.abs(header?.lineTypeScale ?? 1) || 1,
    ltypes: { ...D.ltypes, ...Object.fromEntries(lineTypes) },
    dim: dimStyleIn(doc),
  };
}

/** Each insert fills it in with an attribute of its own; shown too, its tag would lie over that. */
const isBlank = (e: cad.Entity) =>
  e instanceof cad.AttributeDefinition && !(e.flags & cad.AttributeFlags.Constant);

function cadToDraft(doc: cad.CadDocument, notes: string[] = [], inDxf = false): DraftReadResult {
  const records = [...(doc.blockRecords ?? [])].filter(({ name }) => !/^[*$](model|paper)_space/i.test(name));
  const own = [...(doc.appIds ?? [])].some(({ name }) => sameName(name, OWN_APP));
  const context: ImportContext = { blocks: new Set(records.map(({ name }) => name)), own, inDxf };
  const skipped = new Map<string, number>();
  const convert = (e: cad.Entity) => {
    try {
      const made = entIn(e, context);
      if (made?.every(isShape)) return made as DraftEntity[];
    } catch (error) {
      notes.push(`${e.objectName}: ${error}`);
    }
    const kind = e.objectName?.toUpperCase() || '?';
    skipped.set(kind, (skipped.get(kind) ?? 0) + 1);
    return [];
  };
  const draft = tablesIn(doc, notes);
  const blocks = records.map(({ name, blockEntity, entities }) => {
    const block = {
      base: xyOf(blockEntity?.basePoint ?? { x: 0, y: 0 }),
      ents: [...entities].filter(e => !isBlank(e)).flatMap(convert),
    };
    return [unescaped(name), block] as const;
  });
  draft.blocks = Object.fromEntries(blocks);
  draft.ents = [...(doc.modelSpace?.entities ?? [])].flatMap(convert);
  const used = blocksUsed(draft, [
    ...draft.ents,
    ...blockNames(draft).flatMap(name => draft.blocks[name].ents),
  ]);
  draft.blocks = Object.fromEntries(blocks.filter(([name]) => !name.startsWith('*') || used.has(name)));
  return { draft, skipped: Object.fromEntries(skipped), notes };
}

function readWith(inDxf: boolean, read: (notify: cad.NotificationEventHandler) => cad.CadDocument) {
  const notes: string[] = [];
  return cadToDraft(
    read((_, { message }) => void notes.push(message)),
    notes,
    inDxf,
  );
}

export const readDwg = (bytes: Uint8Array): DraftReadResult =>
  readWith(false, notify => cad.DwgReader.readFromStream(wholeDwg(bytes), notify));

export const readDxf = (data: Uint8Array | string): DraftReadResult =>
  readWith(true, notify => cad.DxfReader.readFromStream(wholeDxf(data), notify));
