// A PDF 1.4 file of one page around a content stream. The stream may use Helvetica as /F1, its bold as /F2,
// and the pictures as /Im1, /Im2 …
import type { Vec2 } from '../../base/vec';

export const POINTS_PER_MM = 72 / 25.4;

export const fixed = (values: number[], decimals = 2): string =>
  values.map(value => value.toFixed(decimals)).join(' ');

/** What WinAnsi has from 128 on, where it departs from Latin-1. */
const UPPER_ROWS = '€\0‚ƒ„…†‡ˆ‰Š‹Œ\0Ž\0\0‘’“”•–—˜™š›œ\0žŸ';
const LOOKS_ALIKE: Record<string, string> = { '⌀': 'Ø', '−': '–', '\t': ' ' };

/** Undefined for a character that the standard fonts lack. */
export function winAnsi(character: string): number | undefined {
  const sign = LOOKS_ALIKE[character] ?? character;
  if (/^[ -~\xa0-ÿ]$/.test(sign)) return sign.charCodeAt(0);
  return sign > ' ' && UPPER_ROWS.includes(sign) ? 128 + UPPER_ROWS.indexOf(sign) : undefined;
}

export function pdfString(text: string): string {
  const signs = [...text].map(character => {
    const code = winAnsi(character) ?? 63;
    return code > 126 ? `\\${code.toString(8)}` : String.fromCharCode(code).replace(/[()\\]/, '\\$&');
  });
  return `(${signs.join('')})`;
}

export interface PdfPicture {
  /** A JPEG file, one character for each byte. */
  jpeg: string;
  width: number;
  height: number;
}

const stream = (data: string, entries = '') =>
  `<< ${entries}/Length ${data.length} >>\nstream\n${data}\nendstream`;
const font = (name: string) =>
  `<< /Type /Font /Subtype /Type1 /BaseFont /${name} /Encoding /WinAnsiEncoding >>`;
const picture = ({ jpeg, width, height }: PdfPicture) =>
  stream(
    jpeg,
    `/Type /XObject /Subtype /Image /Width ${width} /Height ${height} /ColorSpace /DeviceRGB /BitsPerComponent 8 /Filter /DCTDecode `,
  );

/** `page` is width and height in millimetres. */
export function pdfFile(content: string, page: Vec2, pictures: PdfPicture[] = []): Uint8Array {
  const box = fixed(page.map(mm => mm * POINTS_PER_MM));
  const names = pictures.map((_, i) => `/Im${i + 1} ${i + 7} 0 R`).join(' ');
  const resources = `/Font << /F1 5 0 R /F2 6 0 R >>${names && ` /XObject << ${names} >>`}`;
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 ${box}] /Contents 4 0 R /Resources << ${resources} >> >>`,
    stream(content),
    font('Helvetica'),
    font('Helvetica-Bold'),
    ...pictures.map(picture),
  ];
  const size = objects.length + 1;
  let text = '%PDF-1.4\n%\xe2\xe3\xcf\xd3\n';
  let table = `xref\n0 ${size}\n0000000000 65535 f \n`;
  objects.forEach((body, i) => {
    table += `${String(text.length).padStart(10, '0')} 00000 n \n`;
    text += `${i + 1} 0 obj\n${body}\nendobj\n`;
  });
  text += `${table}trailer\n<< /Size ${size} /Root 1 0 R >>\nstartxref\n${text.length}\n%%EOF`;
  const bytes = new Uint8Array(text.length);
  for (let i = 0; i < text.length; i++) bytes[i] = text.charCodeAt(i);
  return bytes;
}
