// Text files of other programs. Most are UTF-8; older ones, and what spreadsheets save as plain CSV, are in a page
// of Windows. No file names it, so its words have to tell.

const GERMAN = /^[a-zäöüß]+$/i;

/** How the languages of each page write their words. The first page is taken where several would do. */
const PAGES: [page: string, languages: RegExp[]][] = [
  [
    'windows-1252',
    [
      GERMAN,
      /^([a-zàâæçéèêëîïôùûü]|œ(?=[iu]))+$/i, // French
      /^([a-záéíóúü]|ñ(?=[aeiouáéíóú]))+$/i, // Spanish
      /^([a-záàâãçéêíóôú]|õ(?=e))+$/i, // Portuguese
      /^[a-z]+[àèéìòù]$/i, // Italian
      /^[a-zæøå]+$/i, // Danish and Norwegian
      /^[a-zåäöé]+$/i, // Swedish and Finnish
      /^[a-záðéíóúýþæö]+$/i, // Icelandic
    ],
  ],
  [
    'windows-1250',
    [
      GERMAN,
      /^[a-ząćęłńóśźż]+$/i, // Polish
      /^[a-záčďéěíňóřšťúůýž]+$/i, // Czech
      /^[a-záäčďéíĺľňóôŕšťúýž]+$/i, // Slovak
      /^[a-záéíóöőúüű]+$/i, // Hungarian
      /^[a-zăâîşţ]+$/i, // Romanian
      /^[a-zčćđšž]+$/i, // Croatian and Slovenian
    ],
  ],
  ['windows-1251', [/^\p{Script=Cyrillic}+$/u]],
];

/** Of a long file, the beginning tells its page. */
const ENOUGH = 200_000;

/** Also with a sign inside: in the wrong page, "Wałek" is "Wa³ek". */
const WORD = /(?:\p{L}|[^\p{ASCII}\s](?=\p{L})){2,50}/gu;
/** In the wrong page, "Вал" is "Âàë". */
const ACCENTS_ALONE = /^[^a-z\p{Script=Cyrillic}]+$/iu;

function strangeWords(text: string, languages: RegExp[]): number {
  const words = (text.match(WORD) ?? []).filter(word => /[^a-z]/i.test(word));
  return words.filter(word => ACCENTS_ALONE.test(word) || !languages.some(one => one.test(word))).length;
}

function pageOf(bytes: Uint8Array): string {
  const head = bytes.subarray(0, ENOUGH);
  const judged = PAGES.map(([page, languages]) => ({
    page,
    strange: strangeWords(new TextDecoder(page).decode(head), languages),
  }));
  return judged.reduce((best, other) => (other.strange < best.strange ? other : best)).page;
}

export function foreignText(bytes: Uint8Array): string {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return new TextDecoder('utf-16le').decode(bytes);
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    // Decoding all at once, some versions of Node lose the dashes and quotes of windows-1252.
    return new TextDecoder(pageOf(bytes)).decode(bytes, { stream: true });
  }
}
