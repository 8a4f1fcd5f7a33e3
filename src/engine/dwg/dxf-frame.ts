// What an AC1015 file needs around its entities: tables, the two layout blocks, a root dictionary, and
// a handle on each record. Strict readers refuse a file without them.

export type Pair = [code: number, value: string | number];

export interface DxfEntity {
  type: string;
  layer: string;
  dashed?: boolean;
  /** Millimetres; one of the widths of the standard pens. */
  width?: number;
  /** From its first subclass marker on. */
  pairs: Pair[];
}

/** Pairs from codes and values in turn. */
export const groups = (list: (string | number)[]): Pair[] =>
  list.flatMap((code, i): Pair[] => (i % 2 ? [] : [[code as number, list[i + 1]]]));

const section = (name: string, pairs: Pair[]): Pair[] => [[0, 'SECTION'], [2, name], ...pairs, [0, 'ENDSEC']];

const stroke = ({ dashed, width }: DxfEntity) =>
  groups([...(dashed ? [6, 'DASHED'] : []), ...(width ? [370, Math.round(100 * width)] : [])]);

export function dxfText(entities: DxfEntity[]): string {
  let last = 0;
  const handle = () => (++last).toString(16).toUpperCase();
  const spaces = ['*Model_Space', '*Paper_Space'].map(name => ({ name, id: handle() }));
  const layers = [...new Set(['0', ...entities.map(e => e.layer)])];
  const head = (type: string, owner: string, layer = '0') =>
    groups([0, type, 5, handle(), 330, owner, 100, 'AcDbEntity', 8, layer]);

  const blocks = spaces.flatMap(({ name, id }) => [
    ...head('BLOCK', id),
    ...groups([100, 'AcDbBlockBegin', 2, name, 70, 0, 10, 0, 20, 0, 30, 0, 3, name, 1, '']),
    ...head('ENDBLK', id),
    ...groups([100, 'AcDbBlockEnd']),
  ]);
  const { pairs: objects, plotStyle } = dictionaries(handle);
  const body = [
    ...section('CLASSES', []),
    ...section('TABLES', tables(handle, layers, spaces, plotStyle)),
    ...section('BLOCKS', blocks),
    ...section(
      'ENTITIES',
      entities.flatMap(e => [...head(e.type, spaces[0].id, e.layer), ...stroke(e), ...e.pairs]),
    ),
    ...section('OBJECTS', objects),
  ];
  const header = groups([9, '$ACADVER', 1, 'AC1015', 9, '$HANDSEED', 5, handle(), 9, '$INSUNITS', 70, 4]);
  return [...section('HEADER', header), ...body, [0, 'EOF']].flat().join('\n');
}

interface Row {
  name: string;
  id?: string;
  more?: Pair[];
}

function tables(handle: () => string, layers: string[], spaces: Row[], plotStyle: string): Pair[] {
  function table(type: string, subclass: string, rows: Row[]): Pair[] {
    const own = handle();
    const records = rows.flatMap(({ name, id = handle(), more = [] }) => [
      ...groups([0, type, type === 'DIMSTYLE' ? 105 : 5, id, 330, own, 100, 'AcDbSymbolTableRecord']),
      ...groups([100, `AcDb${subclass}TableRecord`, 2, name]),
      ...more,
    ]);
    return [
      ...groups([0, 'TABLE', 2, type, 5, own, 330, 0, 100, 'AcDbSymbolTable', 70, rows.length]),
      ...(type === 'DIMSTYLE' ? groups([100, 'AcDbDimStyleTable']) : []),
      ...records,
      [0, 'ENDTAB'],
    ];
  }
  const rows = (names: string[], ...more: (string | number)[]) =>
    names.map(name => ({ name, more: groups([70, 0, ...more]) }));
  return [
    ...table('VPORT', 'Viewport', []),
    ...table('LTYPE', 'Linetype', [
      ...rows(['ByBlock', 'ByLayer', 'Continuous'], 3, '', 72, 65, 73, 0, 40, 0),
      ...rows(['DASHED'], 3, '__ __ __', 72, 65, 73, 2, 40, 2.6, 49, 1.6, 74, 0, 49, -1, 74, 0),
    ]),
    ...table('LAYER', 'Layer', rows(layers, 62, 7, 6, 'Continuous', 390, plotStyle)),
    ...table(
      'STYLE',
      'TextStyle',
      rows(['Standard'], 40, 0, 41, 1, 50, 0, 71, 0, 42, 2.5, 3, 'arial.ttf', 4, ''),
    ),
    ...table('VIEW', 'View', []),
    ...table('UCS', 'UCS', []),
    ...table('APPID', 'RegApp', rows(['ACAD'])),
    ...table('DIMSTYLE', 'DimStyle', rows(['Standard'])),
    ...table('BLOCK_RECORD', 'Block', spaces),
  ];
}

/** Every layer has to name a plot style. */
function dictionaries(handle: () => string): { pairs: Pair[]; plotStyle: string } {
  const [root, group, styles, plotStyle] = [handle(), handle(), handle(), handle()];
  const pairs = [
    ...groups([0, 'DICTIONARY', 5, root, 330, 0, 100, 'AcDbDictionary']),
    ...groups([3, 'ACAD_GROUP', 350, group, 3, 'ACAD_PLOTSTYLENAME', 350, styles]),
    ...groups([0, 'DICTIONARY', 5, group, 330, root, 100, 'AcDbDictionary']),
    ...groups([0, 'ACDBDICTIONARYWDFLT', 5, styles, 330, root, 100, 'AcDbDictionary']),
    ...groups([3, 'Normal', 350, plotStyle, 100, 'AcDbDictionaryWithDefault', 340, plotStyle]),
    ...groups([0, 'ACDBPLACEHOLDER', 5, plotStyle, 330, styles]),
  ];
  return { pairs, plotStyle };
}
