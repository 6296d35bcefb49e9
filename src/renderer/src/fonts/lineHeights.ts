// How high a single line is: line spacing counts from the height that a font gives its lines.

import { catalogFont } from './catalog'
import { arabicFace, firstFamily } from './families'

type Bases = readonly (readonly [base: number, names: readonly string[]])[]

/** Times the font size, by the lower-case names of the bundled faces and of those that they stand in for. */
const LATIN: Bases = [
  [
    1.22,
    [
      'calibri',
      'calibri light',
      'carlito',
      'candara',
      'corbel',
      'aptos',
      'aptos display',
      'aptos narrow',
      'impact',
    ],
  ],
  [1.21, ['verdana', 'tahoma']],
  [1.17, ['cambria', 'consolas', 'constantia']],
  [1.16, ['dejavu sans', 'dejavu sans condensed', 'dejavu sans light', 'dejavu sans mono']],
  [1.13, ['courier new', 'cousine', 'georgia', 'garamond']],
  [1.27, ['gelasio']],
  [1.33, ['segoe ui']],
  [1.39, ['comic sans ms']],
  // Arabic faces leave room for their vowel signs, whatever stands on the line.
  [1.56, ['vazirmatn', 'aref ruqaa']],
  [1.2, ['markazi text']],
  [1.7, ['noto naskh arabic', 'simplified arabic']],
  [1.76, ['amiri', 'arabic typesetting']],
  [2.04, ['scheherazade new']],
]
/** That of Arial and Times New Roman. */
const USUAL_LATIN = 1.15

/** Of faces with Arabic letters, by their names and those that they stand in for. */
const ARABIC_FACES: Bases = [
  [1.16, ['dejavu sans', 'dejavu sans condensed', 'dejavu sans light', 'dejavu sans mono']],
  [1.16, ['verdana', 'lucida sans', 'lucida sans unicode', 'lucida grande']],
  // Their own Arabic letters ask for no more, and other programs give no more where some stand in.
  [1.15, ['times new roman', 'arial']],
  [1.13, ['courier new']],
  [1.56, ['vazirmatn', 'segoe ui', 'tahoma', 'dubai', 'aref ruqaa', 'aldhabi']],
  [1.2, ['markazi text', 'sakkal majalla']],
  [1.7, ['noto naskh arabic', 'simplified arabic', 'arabic transparent']],
  [1.76, ['amiri', 'arabic typesetting', 'andalus', 'decotype naskh']],
  [2.04, ['scheherazade new', 'traditional arabic']],
]

/** Older documents leave room for letters and vowel signs, whatever their face asks for. */
const ARABIC: Bases = [
  [1.65, ['amiri', 'arabic typesetting', 'andalus', 'decotype naskh']],
  [1.75, ['scheherazade new', 'traditional arabic']],
  [1.3, ['markazi text', 'sakkal majalla']],
]
/** Enough for the faces that write Arabic where a Latin font has none. */
const USUAL_ARABIC = 1.45

const byName = (bases: Bases) => new Map(bases.flatMap(([base, names]) => names.map(name => [name, base])))
const [latin, arabicFaces, arabic] = [LATIN, ARABIC_FACES, ARABIC].map(byName)

/** Fonts that can be downloaded say it themselves. */
const ownBase = (family: string, bases: ReadonlyMap<string, number>, usual: number) =>
  bases.get(family.toLowerCase()) ?? (catalogFont(family)?.line || usual)

/** For a font's name, or a list of fonts in CSS. */
export const latinLineBase = (font: string): number => ownBase(firstFamily(font), latin, USUAL_LATIN)

/** That of the face which draws the font's Arabic letters; `isOlder` for documents without `arabicFontLines`. */
export function arabicLineBase(font: string, isOlder = false): number {
  if (isOlder) return arabic.get(firstFamily(font).toLowerCase()) ?? USUAL_ARABIC
  return ownBase(arabicFace(font), arabicFaces, USUAL_ARABIC)
}

/** The custom property that has the height of lines in a font whose Arabic letters a document never shows. */
export const latinOnly = (font: string): string =>
  `--latin-only-${firstFamily(font)
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')}`

/** Blanks are those of the font itself; where its Arabic letters come from the face that stands in, they have too little room. */
const STAND_IN_SPACE = '0.0425em'

/** What a style sheet tells the paragraphs in a font; `isOlder` as above. */
export function lineDeclarations(font: string, isOlder: boolean): string[] {
  const space = arabicFace(font) === firstFamily(font) ? '0em' : STAND_IN_SPACE
  return [
    `--arabic-base: ${arabicLineBase(font, isOlder)}`,
    `--line-base: ${latinLineBase(font)}`,
    ...(isOlder ? [] : [`--arabic-space: ${space}`]),
  ]
}
