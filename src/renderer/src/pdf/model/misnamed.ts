// Arabic letters under the names of Latin ones: Ghostscript 10.00 loses half of a name, and "المادة" is read as "الماد/".

import { RTL_LETTER } from './arabic'
import { type Cluster, isBlank } from './clusters'
import type { PageFont } from './operations'

const CONVERTER = /Ghostscript 10\.00/
const TELLING = /^[a-z/]$/i
const NAMED = /^(?![.,:!?])[!-~\u00c0-\u00ff]$/ // these end words, and are what they seem
const ARABIC = /[\u0621-\u063a\u0641-\u064a]/
/** Half of the number of a ligature, such as FB01 for fi, or of an Arabic form. */
const HALF = /^[\u00fb-\u00ff]$/
const LATIN = /^[a-z]$/i
const SAME_WIDTH = 0.002 // of the font size

const isOfWord = (font: PageFont, other?: Cluster) =>
  !!other && !isBlank(other) && other.font === font && ARABIC.test(other.text)

/**
 * Also in a file that no longer tells who wrote it, two glyphs of one font then have the same name, and one of them stands
 * in Arabic words alone. Fonts may have two slashes as well, but the one for Arabic text stands in dates too.
 */
function isMixedUp(page: readonly Cluster[]): boolean {
  const uses = new Map<PageFont, Map<string, Map<number | undefined, boolean>>>()
  for (const [i, { text: read, glyphs }] of page.entries())
    for (const { text, code, font } of glyphs) {
      // A stroke that fills an Arabic line is no letter, whatever its code seems to name.
      if (!TELLING.test(text) || !read.includes(text)) continue
      const names = uses.get(font) ?? new Map<string, Map<number | undefined, boolean>>()
      const codes = names.get(text) ?? new Map<number | undefined, boolean>()
      const isInWord = [page[i - 1], page[i], page[i + 1]].some(other => isOfWord(font, other))
      uses.set(font, names.set(text, codes.set(code, isInWord && codes.get(code) !== false)))
    }
  return [...uses.values()]
    .flatMap(names => [...names.values()])
    .some(codes => codes.size > 1 && [...codes.values()].includes(true))
}

/** A letter with an accent is as wide as without it. */
function halvedIn(page: readonly Cluster[]): (letter: Cluster) => boolean {
  const widths = new Map<PageFont, Map<string, number>>()
  for (const { font, text, w, size } of page)
    widths.set(font, (widths.get(font) ?? new Map<string, number>()).set(text, w / size))
  return ({ font, text, w, size }) =>
    HALF.test(text) &&
    !(Math.abs((widths.get(font)!.get(text.normalize('NFD')[0]!) ?? 0) - w / size) < SAME_WIDTH)
}

/** Tells of the clusters of a line, from left to right, whether one may be another letter of an Arabic word. */
export function misnamedIn(
  page: readonly Cluster[],
  producer: string | undefined,
): (line: readonly Cluster[]) => boolean {
  if (!CONVERTER.test(producer ?? '') && !isMixedUp(page)) return () => false
  const isHalved = halvedIn(page)
  const isInWord = (line: readonly Cluster[], i: number) =>
    isOfWord(line[i]!.font, line[i - 1]) || isOfWord(line[i]!.font, line[i + 1])
  const suspect = new Set(page.filter(isHalved).map(letter => letter.font))
  /** "و" may then be an N, and the point of "٣٫٥" an o. */
  const isAlone = (line: readonly Cluster[], i: number) =>
    LATIN.test(line[i]!.text) &&
    suspect.has(line[i]!.font) &&
    ![line[i - 1], line[i + 1]].some(other => !!other && /[\da-z]/i.test(other.text))
  return line => {
    const isArabic = line.some(({ text }) => RTL_LETTER.test(text))
    return line.some(
      (letter, i) =>
        isHalved(letter) || (NAMED.test(letter.text) && isInWord(line, i)) || (isArabic && isAlone(line, i)),
    )
  }
}
