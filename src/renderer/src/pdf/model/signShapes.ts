// The shapes of points and commas: some fonts have others for Arabic text. Browsers draw a number that stands alone in a
// right-to-left paragraph with these, other programs with the Latin ones.

import { RTL_LETTER } from './arabic'
import type { Cluster } from './clusters'
import type { PageFont } from './operations'

const SIGN = /^[^\p{L}\p{N}\p{M}\s]$/u
const BROWSER = /^Skia\/PDF/

const lettersOf = (line: readonly Cluster[]) => line.filter(({ text }) => /\p{L}/u.test(text))

/** By font and sign, the codes that lines of one script have for it. */
function codesIn(lines: readonly (readonly Cluster[])[], isArabic: boolean) {
  const known = new Map<PageFont, Map<string, Set<number | undefined>>>()
  for (const line of lines) {
    const letters = lettersOf(line)
    if (!letters.length || letters.some(({ text }) => RTL_LETTER.test(text) !== isArabic)) continue
    for (const { text, code, font } of line) {
      if (!SIGN.test(text)) continue
      const signs = known.get(font) ?? new Map<string, Set<number | undefined>>()
      known.set(font, signs.set(text, (signs.get(text) ?? new Set()).add(code)))
    }
  }
  return ({ font, text }: Cluster) => known.get(font)?.get(text)
}

/** Tells of a line without letters whether its signs are drawn as in Arabic text. */
export function arabicSignsIn(
  lines: readonly (readonly Cluster[])[],
  producer: string | undefined,
): (line: readonly Cluster[], isRtlAround: boolean) => boolean {
  const [latin, arabic] = [codesIn(lines, false), codesIn(lines, true)]
  return (line, isRtlAround) => {
    if (lettersOf(line).length) return false
    for (const sign of line) {
      if (latin(sign)) return !latin(sign)!.has(sign.code)
      if (arabic(sign)) return arabic(sign)!.has(sign.code)
    }
    return isRtlAround && BROWSER.test(producer ?? '')
  }
}
