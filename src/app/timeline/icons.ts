// The picture of a feature on its chip and in its menu.
import type { FeatureRecord } from '../../engine/kernel/types';

/** "type" where the picture has the same name, else "type:picture". */
const read = (text: string): Record<string, string> =>
  Object.fromEntries(
    text.split(/\s+/).map(word => {
      const [type, icon = type] = word.split(':');
      return [type, icon];
    }),
  );

const FICON = read(
  `sketch extrude revolve hole fillet chamfer shell box cylinder sphere torus coil pipe presspull move mirror
pattern cpattern combine remove replaceface sweep loft rib web emboss thread thicken draft scale splitbody
splitface boundsolid align component joint flange hem bend unfold refold converttosm smrules flatpattern
form pcb:pcb3d jointorigin dupjoints insertcomp import:insmesh
pathpattern:pattern contourflange:flange loftedflange:flange fastener:insfast facegroups:meshgroups
tessellate:meshgroups remesh:meshgroups erasefill:boundary boundaryfill:boundary patch:boundary trimsurf:trim
extendsurf:extend untrim:extend blendsurf:loft ruled:loft boss:hole fillhole:hole offsetsurf:offsetface
stitch:thicken unstitch:thicken lip:thicken reversenormal:mirror derive:insderive rigidgroup:rigid snapfit:rib
offsetface dovetail fullround:fillet mergefaces:stitch rip:splitbody geopattern:pattern rest:boss
activate:component meshreduce:simp2 meshsmooth:fillet separate:splitbody planecut:splitbody meshrepair:simp1`,
);

/** Types whose picture depends on how they were made; "other" stands for the rest. */
const BY_KIND: Record<string, Record<string, string>> = {
  plane:
    read(`offset:offplane midplane angle:angplane tangent:tanplane perpendicular:perpplane twoedges:plane2e
threepoints:plane3p alongpath:planepath other:offplane`),
  axis: read(
    'cylinder:axiscyl perpendicular:axisperp twoplanes:axis2pl twopoints:axis2pt edge:axisedge other:axis',
  ),
  point:
    read(`vertex:ptvertex twoedges:pt2e threeplanes:pt3pl center:ptcenter edgeplane:ptedgepl alongpath:ptpath
other:point`),
  constraint: read('align:alignc angle:anglec center:centerc tangent:tangentc width:widthc other:constrain'),
};
const BY_FORMAT = read('svg:inssvg dxf:insdxf');

const own = (table: Record<string, string>, key: unknown): string | undefined =>
  typeof key === 'string' && Object.hasOwn(table, key) ? table[key] : undefined;

export function featureIcon({ type, kind, fmt, asbuilt }: FeatureRecord): string {
  if (Object.hasOwn(BY_KIND, type)) return own(BY_KIND[type], kind) ?? BY_KIND[type].other;
  if (type === 'joint' && asbuilt) return 'asbuilt';
  return (type === 'import' && own(BY_FORMAT, fmt)) || (own(FICON, type) ?? 'box');
}
