// The fonts of sketch text, and the outlines of what is written with them.
import type opentype from 'opentype.js';
import type { Vec2 } from '../../../base/vec';
import { svgPathToPolys } from '../../importers';
import { setTextOutliner } from '../../sketchcore';

const FONTS = new Map([
  ['DejaVu Sans', 'DejaVuSans.ttf'],
  ['DejaVu Sans Bold', 'DejaVuSans-Bold.ttf'],
  ['DejaVu Serif', 'DejaVuSerif.ttf'],
  ['DejaVu Sans Mono', 'DejaVuSansMono.ttf'],
]);
export const FONT_NAMES = [...FONTS.keys()];
const loaded = new Map<string, opentype.Font>();

/** False until every font was tried: sketches built before that lack their texts. */
export let fontsReady = false;

/** These fonts keep their pairs of letters under the Latin script, where the reader does not look. */
function withKerning(font: opentype.Font): opentype.Font {
  const { position } = font as any;
  position.defaultKerningTables = position.getKerningTables('latn', 'dflt');
  return font;
}

/** Loads the fonts one after another; one that fails is left out. */
export async function loadFonts(read: (file: string) => Promise<ArrayBuffer>): Promise<void> {
  for (const [family, file] of FONTS)
    try {
      // The reader is large, and the window can be worked with before it has come.
      const [reader, bytes] = await Promise.all([import('opentype.js'), read(file)]);
      loaded.set(family, withKerning(reader.default.parse(bytes)));
    } catch (error) {
      console.warn(`The font ${family} did not load:`, error);
    }
  fontsReady = true;
  setTextOutliner(textOutlines, signsLacking);
}

/** Loads the fonts from a folder beside the page. */
export const initFonts = (base: string): Promise<void> =>
  loadFonts(async file => {
    const answer = await fetch(base + file);
    if (!answer.ok) throw new Error(`${answer.status} ${answer.statusText}`);
    return answer.arrayBuffer();
  });

function faceOf(font: string, bold: boolean): opentype.Font | undefined {
  const family = bold && font === 'DejaVu Sans' ? 'DejaVu Sans Bold' : font;
  return loaded.get(family) ?? loaded.get('DejaVu Sans') ?? [...loaded.values()][0];
}

function signsLacking(text: string, font = 'DejaVu Sans', bold = false): string[] {
  const face = faceOf(font, bold);
  return [...new Set(text)].filter(sign => /\S/.test(sign) && face?.charToGlyphIndex(sign) === 0);
}

/** The outlines of a text in mm, from x = 0 on the baseline, y upward. */
export function textOutlines(text: string, size: number, font = 'DejaVu Sans', bold = false): Vec2[][] {
  const face = faceOf(font, bold);
  if (!face) throw new Error('There is no font to write with');
  const unit = size / face.unitsPerEm;
  const polys: Vec2[][] = [];
  let x = 0;
  let before: opentype.Glyph | null = null;
  // Glyph by glyph: the font reader's own layout fails on the substitution tables of these fonts.
  for (const char of text) {
    const glyph = face.charToGlyph(char);
    if (before) x += face.getKerningValue(before, glyph) * unit;
    const d = glyph.getPath(x, 0, size).toPathData(6);
    polys.push(...svgPathToPolys(d, { tol: Math.max(0.05, size / 120) }).filter(poly => poly.length > 2));
    x += (glyph.advanceWidth ?? 0) * unit;
    before = glyph;
  }
  return polys;
}
