// Letters of symbol fonts, which Word files name by number, as the characters that they show.

import { attribute, type XmlElement } from '../../../../office'
import type { Element } from './elements'

const GREEK: Record<string, string> = Object.fromEntries(
  [...'ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ'].map((letter, i) => [String.fromCharCode(0x41 + i), letter]),
)
const SMALL_GREEK: Record<string, string> = Object.fromEntries(
  [...'αβχδεφγηιϕκλμνοπθρστυϖωξψζ'].map((letter, i) => [String.fromCharCode(0x61 + i), letter]),
)

const FONTS: Record<string, Record<string, string>> = {
  symbol: {
    ...GREEK,
    ...SMALL_GREEK,
    '\xa3': '≤',
    '\xa5': '∞',
    '\xab': '↔',
    '\xac': '←',
    '\xad': '↑',
    '\xae': '→',
    '\xaf': '↓',
    '\xb0': '°',
    '\xb1': '±',
    '\xb3': '≥',
    '\xb4': '×',
    '\xb7': '•',
    '\xb8': '÷',
    '\xb9': '≠',
    '\xbb': '≈',
    '\xc5': '⊕',
    '\xce': '∈',
    '\xd2': '®',
    '\xd3': '©',
    '\xd4': '™',
    '\xd6': '√',
    '\xde': '⇒',
    '\xe5': '∑',
    '\xf2': '∫',
  },
  wingdings: {
    '(': '☎',
    '*': '✉',
    J: '☺',
    L: '☹',
    l: '●',
    n: '■',
    o: '□',
    q: '❑',
    u: '◆',
    v: '❖',
    '\xa7': '▪',
    '\xa8': '◻',
    '\xd8': '➢',
    '\xdf': '←',
    '\xe0': '→',
    '\xe1': '↑',
    '\xe2': '↓',
    '\xe8': '➔',
    '\xf0': '⇨',
    '\xfb': '✗',
    '\xfc': '✓',
    '\xfd': '☒',
    '\xfe': '☑',
  },
}

const PRIVATE = 0xf000

/** The text of a `w:sym`. */
export const symbolText = (element: Element): string =>
  symbolOf(Number.parseInt(attribute(element, 'char'), 16), attribute(element, 'font'))

/** What a letter of a font shows. Without a character of its own it keeps the font's. */
export function symbolOf(code: number, name: string): string {
  if (!(code > 0x1f && code <= 0xffff) || (code >= 0xd800 && code < 0xe000)) return ''
  const letter = String.fromCharCode(code >= PRIVATE && code <= PRIVATE + 0xff ? code - PRIVATE : code)
  const font = name.toLowerCase()
  return (Object.hasOwn(FONTS, font) && FONTS[font][letter]) || String.fromCharCode(code)
}

/** Characters that a run has as elements of their own. */
const SIGNS: Record<string, (element: XmlElement) => string> = {
  softHyphen: () => '\u00ad',
  noBreakHyphen: () => '\u2011',
  sym: symbolText,
}

export const isSign = ({ local }: XmlElement): boolean => Object.hasOwn(SIGNS, local)

export const signText = (element: XmlElement): string => SIGNS[element.local](element)
