// A sheet as DXF in millimetres, each kind of line on its layer.
import { roundTo } from '../../../base/numbers';
import type { Vec2 } from '../../../base/vec';
import { type DxfEntity, dxfText, groups } from '../../dwg/dxf-frame';
import { sheetPrimitives } from '../compose';
import { ANCHOR_SHARE } from '../compose/pen';
import type { Sheet } from '../sheet';
import type { SheetPrimitive } from '../types';

/** A DXF text is as high as its capitals, and so would come out too wide for its frame or cell. */
const NARROWED = 0.72;

/** Else the dashes begin anew at each corner, and a hidden curve of short chords looks solid. */
const RUNNING_DASHES = 128;

const xy = ([x, y]: Vec2, code = 10) => [code, roundTo(x, 6), code + 10, roundTo(y, 6)];
const xyz = (p: Vec2, code = 10) => [...xy(p, code), code + 20, 0];

/** Plain ASCII, which every reader takes alike. A line end would begin another group. */
const coded = (text: string) =>
  text
    .replace(/\p{Cc}/gu, ' ')
    .replaceAll('^', '^ ')
    .replace(/%(?=%)/g, '%%%')
    .replace(/⌀|Ø(?=\d)/g, '%%c')
    .replaceAll('°', '%%d')
    .replaceAll('±', '%%p')
    .replace(/[^ -~]/g, sign => `\\U+${sign.charCodeAt(0).toString(16).toUpperCase().padStart(4, '0')}`);

function entities(prim: SheetPrimitive): DxfEntity[] {
  const stroke = 'dash' in prim ? { dashed: prim.t === 'line' && !!prim.dash, width: prim.w } : {};
  const made = (type: string, list: (string | number)[]) => [
    { type, layer: prim.layer, ...stroke, pairs: groups(list) },
  ];
  switch (prim.t) {
    case 'line':
      return made('LWPOLYLINE', [
        100,
        'AcDbPolyline',
        90,
        prim.pts.length,
        70,
        prim.dash && prim.pts.length > 2 ? RUNNING_DASHES : 0,
        ...prim.pts.flatMap(p => xy(p)),
      ]);
    case 'circle':
      return made('CIRCLE', [100, 'AcDbCircle', ...xyz(prim.c), 40, prim.r]);
    case 'tri':
      return made('SOLID', [
        100,
        'AcDbTrace',
        ...[0, 1, 2, 2].flatMap((corner, i) => xyz(prim.pts[corner], 10 + i)),
      ]);
    case 'text': {
      const at: Vec2 = [prim.x, prim.y];
      const words = [40, prim.size, 1, coded(prim.s), 50, roundTo(prim.rot, 6), 41, NARROWED];
      return made('TEXT', [
        100,
        'AcDbText',
        ...xyz(at),
        ...words,
        72,
        2 * ANCHOR_SHARE[prim.anchor],
        ...xyz(at, 11),
        100,
        'AcDbText',
      ]);
    }
    case 'image':
      return [];
  }
}

export const sheetDXF = (sheet: Sheet): string => dxfText(sheetPrimitives(sheet).flatMap(entities));
