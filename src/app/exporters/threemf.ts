// 3MF: the bodies as triangles with their names, in a package of XML files.
import { escapeXml } from '../../base/escape';
import { joinBytes, zip2 } from '../../base/zip';
import { asciiText } from './ascii';
import { type ExportMesh, meshesOf } from './meshes';

const XML = '<?xml version="1.0" encoding="UTF-8"?>';
const PACKAGE = 'http://schemas.openxmlformats.org/package/2006';
const FORMAT = 'http://schemas.microsoft.com/3dmanufacturing';

/**
 * For the parts that may hold more than ASCII, such as body names.
 */
const encode = (text: string) => new TextEncoder().encode(text);

/** A package with one object for each body, as slicers read it. */
export function export3MF(meshes: ExportMesh[] = meshesOf()): Uint8Array {
  // The model is put together from bytes: this head, one piece for each body, then the foot. The
  // unit is stated here, so positions go out in millimetres without scaling.
  const head =
    `${XML}<model unit="millimeter" xml:lang="en-US" xmlns="${FORMAT}/core/2015/02">` +
    '<metadata name="Application">Kelderon</metadata><resources>';
  // Each id has to match the one that object() gives the same mesh, so both count from 1 in the
  // order of the list.
  const items = meshes.map((_, i) => `<item objectid="${i + 1}"/>`).join('');
  const foot = `</resources><build>${items}</build></model>`;
  // The relationship's target must name the third entry, or a reader will not find the model.
  return zip2([
    [
      '[Content_Types].xml',
      `${XML}<Types xmlns="${PACKAGE}/content-types">` +
        '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>' +
        '<Default Extension="model" ContentType="application/vnd.ms-package.3dmanufacturing-3dmodel+xml"/></Types>',
    ],
    [
      '_rels/.rels',
      `${XML}<Relationships xmlns="${PACKAGE}/relationships">` +
        `<Relationship Target="/3D/3dmodel.model" Id="rel0" Type="${FORMAT}/2013/01/3dmodel"/></Relationships>`,
    ],
    ['3D/3dmodel.model', joinBytes([encode(head), ...meshes.map(object), encode(foot)])],
  ]);
}

/**
 * Used as the callback of map, which supplies the index. Triangles point to vertices by their
 * position within this object, so the numbers start at 0 for each body and need no offset, unlike
 * in OBJ.
 */
function object({ name, positions: p, triangles: t }: ExportMesh, index: number): Uint8Array {
  const text = asciiText();
  text.add('<vertices>');
  for (let i = 0; i < p.length; i += 3) text.add(`<vertex x="${p[i]}" y="${p[i + 1]}" z="${p[i + 2]}"/>`);
  text.add('</vertices><triangles>');
  for (let i = 0; i < t.length; i += 3) {
    text.add('<triangle v1="');
    text.count(t[i]);
    text.add('" v2="');
    text.count(t[i + 1]);
    text.add('" v3="');
    text.count(t[i + 2]);
    text.add('"/>');
  }
  text.add('</triangles></mesh></object>');
  // The name stands in an attribute, so it is escaped. It goes through encode, apart from the body
  // text, which holds only tags and numbers.
  const head = `<object id="${index + 1}" name="${escapeXml(name).replaceAll("'", '&apos;')}" type="model"><mesh>`;
  return joinBytes([encode(head), text.bytes()]);
}
