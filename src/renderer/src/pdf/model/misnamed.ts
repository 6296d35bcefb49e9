// Arabic letters under the names of Latin ones: Ghostscript 10.00 loses half of a name, and "المادة" is read as "الماد/".

import { type Cluster, isBlank } from './clusters'
import type { PageFont } from './operations'

const CONVERTER = /Ghostscript 10\.00/
const TELLING = /^[a-z/]$/i
const NAMED = /^(?![.,:!?])[!-~]$/ // these end words, and are what they seem
const ARABIC = /[\u0621-\u063a\u0641-\u064a]/

/** Also in a file that no longer tells who wrote it, two glyphs of one font then have the same name. */
function isMixedUp(page: readonly Cluster[]): boolean {
  const codes = new Map<PageFont, Map<string, number | undefined>>()
  return page
    .flatMap(({ glyphs }) => glyphs)
    .some(({ text, code, font }) => {
      if (!TELLING.test(text)) return false
      const known = codes.get(font) ?? new Map<string, number | undefined>()
      codes.set(font, known)
      if (known.has(text)) return known.get(text) !== code
      known.set(text, code)
      return false
    })
}

/** Tells of the clusters of a line, from left to right, whether one may be another letter of an Arabic word. */
export function misnamedIn(
  page: readonly Cluster[],
  producer: string | undefined,
): (line: readonly Cluster[]) => boolean {
  if (!CONVERTER.test(producer ?? '') && !isMixedUp(page)) return () => false
  return line =>
    line.some(({ text, font }, i) => {
      const isOfWord = (other?: Cluster) =>
        !!other && !isBlank(other) && other.font === font && ARABIC.test(other.text)
      return NAMED.test(text) && (isOfWord(line[i - 1]) || isOfWord(line[i + 1]))
    })
}
