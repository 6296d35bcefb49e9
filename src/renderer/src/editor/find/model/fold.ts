// Folding: what an Arabic search overlooks, and where each letter that is left came from.
import { splitLamAlef } from '../../../lib/lamAlef'

export interface FoldOptions {
  ignoreDiacritics?: boolean
  ignoreHamza?: boolean
}

export interface FoldedText {
  text: string
  /** For each offset of `text` the offset in the source, and at the end the source's length; none when equal. */
  map?: number[]
}

/** Tanween, fatha, damma, kasra, shadda, sukun and the marks beside them; tatweel is a letter's length, not a mark. */
export const DIACRITIC = /[\u064b-\u065f\u0670]/

/** Alef with hamza above, with hamza below and with madda are one letter with bare alef. */
export const HAMZA: Record<string, string> = { '\u0623': '\u0627', '\u0625': '\u0627', '\u0622': '\u0627' }

/** Where a word may be hyphenated: nothing of it is seen in a line. */
const SOFT_HYPHEN = '\u00ad'

/** Always: lam and alef in one presentation form, as older text has them, are their two letters. */
export function fold(source: string, { ignoreDiacritics, ignoreHamza }: FoldOptions): FoldedText {
  const hasLigatures = splitLamAlef(source).length > source.length
  const hasHyphens = source.includes(SOFT_HYPHEN)
  if (!ignoreDiacritics && !ignoreHamza && !hasLigatures && !hasHyphens) return { text: source }
  let text = ''
  const map: number[] = []
  for (let at = 0; at < source.length; at++) {
    if (source[at] === SOFT_HYPHEN) continue
    if (ignoreDiacritics && DIACRITIC.test(source[at])) continue
    for (const unit of hasLigatures ? splitLamAlef(source[at]) : source[at]) {
      text += ignoreHamza ? (HAMZA[unit] ?? unit) : unit
      map.push(at)
    }
  }
  map.push(source.length)
  return { text, map }
}
