// A drafting document into DWG and DXF files. Here our model becomes the library's, which encodes it.
import * as cad from '@node-projects/acad-ts';
import { clamp } from '../../base/numbers';
import { isShape } from '../draft/check';
import { hexRGB, nearestIndex } from '../draft/colors';
import { dimPrims, pictureOf } from '../draft/dimensions';
import { blockNames, blockOf, blocksUsed, LINETYPES, ltypeNamed, own, UNITS } from '../draft/document';
import { placed } from '../draft/pieces';
import type {
  Dim,
  DimPoints,
  DimStyle,
  Draft,
  DraftColor,
  Insert,
  Shape,
  Style,
  TextStyle,
} from '../draft/types';
import { mtextOut, nameOut } from './codes';
import { dimStyleOut } from './dimension-variables';
import { tidyDxf } from './tidy-dxf';
import {
  type CadFormat,
  type DraftWriteResult,
  DWG_VERSIONS,
  filled,
  OWN_APP,
  type WriteOptions,
} from './types';
import { type Dialect, dimensionOut, entOut, leaderOut, pictureOut, xyz } from './write-entities';

const DEEPEST = 8;
const LOCKED = 4;

class Writing {
  readonly doc: cad.CadDocument;
  failed = 0;
  private readonly dialect: Dialect;
  private readonly blocks = new Map<string, cad.BlockRecord>();
  private readonly dimStyles = new Map<string, cad.DimensionStyle>();

  constructor(
    private readonly D: Draft,
    format: CadFormat,
    private readonly version: cad.ACadVersion,
    private readonly realDims: boolean,
  ) {
    this.doc = new cad.CadDocument(version);
    this.dialect = { format, narrow: version <= cad.ACadVersion.AC1018 };
    this.tables();
    for (const e of D.ents) this.put(e, this.doc.modelSpace!, 0);
    // Blocks that nothing places are part of the drawing too.
    const used = blocksUsed(D, [...D.ents, ...blockNames(D).flatMap(name => D.blocks[name].ents)]);
    for (const name of blockNames(D)) if (!used.has(name)) this.block(name, 0);
  }

  private name = (name: string) => nameOut(name, this.dialect.narrow);

  private tables(): void {
    const { D, doc } = this;
    doc.appIds!.tryAdd(new cad.AppId(OWN_APP));
    for (const { name, color, lt, on, lock, lw, plot } of D.layers) {
      const layer = doc.layers!.tryAdd(new cad.Layer(this.name(name)));
      filled(layer, { color: this.color(color && color !== 256 ? color : 7), isOn: on });
      layer.lineType = this.lineType(lt) ?? layer.lineType;
      if (lock) layer.layerFlags |= LOCKED;
      if (lw !== undefined) layer.lineWeight = lw;
      if (plot === false) layer.plotFlag = false;
    }
    for (const style of D.textStyles ?? []) this.textStyle(style);
    const header = {
      insUnits: own(UNITS, D.units) ?? 4,
      lineTypeScale: D.ltscale || 1,
      currentLayerName: this.name(D.cur),
    };
    filled(doc.header!, header);
    const style = dimStyleOut(D.dim, this.dialect.narrow);
    for (const one of [[...doc.dimensionStyles!][0], doc.header!.dimensionstyleOverrides]) filled(one, style);
  }

  private textStyle({ name, font, bigFont, h, wf, lean, bold, italic }: TextStyle): cad.TextStyle {
    const made = this.doc.textStyles!.tryAdd(new cad.TextStyle(this.name(name)));
    const trueType = (bold ? cad.FontFlags.Bold : 0) | (italic ? cad.FontFlags.Italic : 0);
    const file = { filename: font, bigFontFilename: bigFont ?? '' };
    return filled(made, { ...file, height: h, width: wf, obliqueAngle: lean, trueType });
  }

  /** A dimension that differs from the document's style gets one of its own, shared by those like it. */
  private dimStyle(changes: Partial<DimStyle>): cad.DimensionStyle {
    const key = JSON.stringify(changes);
    let made = this.dimStyles.get(key);
    if (!made) {
      made = filled(
        new cad.DimensionStyle(`Style ${this.dimStyles.size + 2}`),
        dimStyleOut({ ...this.D.dim, ...changes }, this.dialect.narrow),
      );
      this.dimStyles.set(key, this.doc.dimensionStyles!.tryAdd(made));
    }
    return made;
  }

  private color(color: DraftColor): cad.Color {
    if (typeof color === 'number')
      return new cad.Color(color === 0 || color === 256 ? color : clamp(Math.trunc(color), 1, 255));
    const [r, g, b] = hexRGB(color);
    if (this.version === cad.ACadVersion.AC1015) return new cad.Color(nearestIndex([r, g, b]));
    // The DWG writer exchanges red and blue.
    return this.dialect.format === 'dwg' ? new cad.Color(b, g, r) : new cad.Color(r, g, b);
  }

  private lineType(name: string): cad.LineType | undefined {
    const known = this.doc.lineTypes!.tryGetValue(this.name(name));
    if (known) return known;
    const stored = ltypeNamed(this.D, name);
    const pattern = stored.length ? stored : own(LINETYPES, name.toUpperCase());
    // A solid line of its own name differs from the dashes of its layer.
    if (!pattern?.length && !own(this.D.ltypes, name)) return undefined;
    const made = filled(new cad.LineType(this.name(name)), { description: this.name(name) });
    for (const length of pattern ?? []) made.addSegment(filled(new cad.LineTypeSegment(), { length }));
    return this.doc.lineTypes!.tryAdd(made);
  }

  private add<T extends cad.Entity>(
    made: T,
    { layer, color, lt, lts, lw, font }: Style & { font?: string },
    into: cad.BlockRecord,
  ): T {
    made.layer = this.doc.layers!.tryGetValue(this.name(layer || '0')) ?? this.doc.layers!.get('0');
    if (color != null) made.color = this.color(color);
    if (lt) made.lineType = this.lineType(lt) ?? made.lineType;
    if (lts) made.lineTypeScale = lts;
    if (lw !== undefined) made.lineWeight = lw;
    // Some programs name a font of theirs where no style of that name is defined.
    if (font && (made instanceof cad.TextEntity || made instanceof cad.MText))
      made.style =
        this.doc.textStyles!.tryGetValue(this.name(font)) ??
        this.textStyle({ name: font, font, h: 0, wf: 1, lean: 0 });
    into.entities.add(made);
    return made;
  }

  private put(e: Shape, into: cad.BlockRecord, depth: number): void {
    try {
      // The library writes NaN without complaint.
      if (!isShape(e)) throw new Error('A damaged entity');
      this.convert(e, into, depth);
    } catch {
      this.failed++;
    }
  }

  private convert(e: Shape, into: cad.BlockRecord, depth: number): void {
    const dim = e.t === 'dim' ? e : e.t === 'insert' && e.isDim && blockOf(this.D, e.name) && e.dim;
    if (dim && this.realDims) this.dimension(e as Dim | Insert, dim, into);
    else if (e.t === 'insert') this.add(this.insert(e, depth), e, into);
    else if (e.t === 'dim' || e.t === 'leader') {
      const asLeader = e.t === 'leader' && this.realDims && e.pts.length > 1;
      if (asLeader) this.add(leaderOut(e), e, into);
      for (const prim of pictureOf(e, this.D).slice(asLeader ? 2 : 0))
        this.add(entOut(prim, this.dialect), e, into);
    } else this.add(entOut(e, this.dialect), e, into);
  }

  private insert({ name, p, sx = 1, sy = sx, rot = 0 }: Insert, depth: number): cad.Insert {
    const block = this.block(name, depth);
    return filled(new cad.Insert(), { block, insertPoint: xyz(p), xScale: sx, yScale: sy, rotation: rot });
  }

  private block(name: string, depth: number): cad.BlockRecord {
    const known = this.blocks.get(name);
    if (known) return known;
    const block = blockOf(this.D, name);
    if (!block || depth > DEEPEST) throw new Error('A block that is missing, or nested too deep');
    let written = name.startsWith('*') ? `KN_${name.replace(/\W/g, '')}` : this.name(name);
    // In a file, "Door" and "DOOR" are one name.
    while (this.doc.blockRecords!.contains(written)) written += '_';
    const record = new cad.BlockRecord(written);
    record.blockEntity.basePoint = xyz(block.base ?? [0, 0]);
    this.doc.blockRecords!.add(record);
    this.blocks.set(name, record);
    for (const e of block.ents) this.put(e, record, depth + 1);
    return record;
  }

  private dimension(e: Dim | Insert, points: DimPoints, into: cad.BlockRecord): void {
    const { D, doc, dialect } = this;
    doc.layers!.tryAdd(filled(new cad.Layer('Defpoints'), { plotFlag: false }));
    const made = this.add(dimensionOut(points, D, e.t === 'dim'), e, into);
    if (points.style) made.style = this.dimStyle(points.style);
    if (points.txt) made.text = mtextOut(points.txt, dialect.narrow);
    made['createBlock'](); // protected in the types, but `updateBlock` would draw a picture of its own
    const picture = made.block!;
    if (e.t === 'insert') for (const piece of placed(e, D)) this.put(piece, picture, 1);
    else {
      for (const prim of dimPrims(e, D).prims) this.add(pictureOut(prim, e, dialect), { color: 0 }, picture);
      for (const p of [e.p1, e.p2, e.c])
        if (p) this.add(new cad.Point(xyz(p)), { layer: 'Defpoints' }, picture);
    }
  }
}

function draftToCad(D: Draft, format: CadFormat, { version, dims }: WriteOptions = {}) {
  const wanted = version ?? (format === 'dxf' ? 'AC1027' : '');
  const code = Object.values(DWG_VERSIONS).find(known => known === wanted) ?? 'AC1015';
  const { doc, failed } = new Writing(D, format, cad.ACadVersion[code], dims !== 'lines');
  return { doc, failed };
}

export function writeDwg(D: Draft, options?: WriteOptions): DraftWriteResult {
  const { doc, failed } = draftToCad(D, 'dwg', options);
  return { bytes: cad.DwgWriter.writeToBuffer(doc), failed };
}

/** The library leaves out of a DXF what has a name such as "plan|walls", though files hold them. */
function keepNames({ layers, lineTypes, textStyles, blockRecords }: cad.CadDocument): void {
  for (const table of [layers, lineTypes, textStyles, blockRecords])
    for (const entry of table!) entry.validate = () => [];
}

export function writeDxf(D: Draft, options?: WriteOptions): DraftWriteResult {
  const { doc, failed } = draftToCad(D, 'dxf', options);
  keepNames(doc);
  // Into a buffer the library would write "?" for what its code page lacks.
  const parts: string[] = [];
  new cad.DxfWriter({ write: (text: string) => void parts.push(text) }, doc).write();
  const text = tidyDxf(parts.join(''));
  const narrow = doc.header!.version <= cad.ACadVersion.AC1018;
  const bytes = narrow ? Uint8Array.from(text, sign => sign.charCodeAt(0)) : new TextEncoder().encode(text);
  return { bytes, failed };
}
