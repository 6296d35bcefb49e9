// Strokes between Arabic letters that some fonts draw of themselves, as Amiri between lam and kaf. A file that was printed
// to another names them as any sign, and "الكشف" is read as "ال%كشف".

import { RTL_WORD } from './arabic'
import type { Cluster } from './clusters'
import type { PageFont } from './operations'

const SIGN = /^(?:[!-~\u00a1-\u00fa]|[^\s\p{L}])$/u // other letters may be part of an Arabic one's name
const ENDS_WORD = /^[.,:;!?)،؛؟]$/ // and is what it seems
const STROKE = 'ـ'
const PLAY = 0.05 // of the font size
/** From these the next letter stands apart, or they look alike wherever they stand. */
const TELLS_NOTHING = /[\u0621-\u0625\u0627\u0629\u062f-\u0632\u0637\u0638\u0648\u0649]\p{Mn}*$/u

const endOf = ({ x, w }: Cluster) => x + w
const isBlank = ({ text }: Cluster) => text === ' '
const isLetter = (cluster: Cluster) => RTL_WORD.test(cluster.text)
const isBeside = (left: Cluster | undefined, right: Cluster): left is Cluster =>
  !!left &&
  Math.abs(right.x - endOf(left)) < PLAY * right.size &&
  Math.abs(right.baseline - left.baseline) < right.size

/**
 * Tells of a letter whether its font draws it so only where the next one joins it: no typed sign stands there. Such a font
 * has other forms of that letter, too.
 */
function joinedIn(letters: readonly Cluster[]): (letter: Cluster) => boolean {
  const known = new Map<PageFont, Map<string, Map<number | undefined, boolean>>>()
  for (const [i, letter] of letters.entries()) {
    const left = letters[i - 1]
    if (!isLetter(letter) || (isBeside(left, letter) && !isBlank(left) && !isLetter(left))) continue
    const { font, text, code } = letter
    const ofFont = known.get(font) ?? new Map<string, Map<number | undefined, boolean>>()
    const forms = ofFont.get(text) ?? new Map<number | undefined, boolean>()
    forms.set(code, isBeside(left, letter) && isLetter(left) && forms.get(code) !== false)
    known.set(font, ofFont.set(text, forms))
  }
  return ({ font, code, text }) => {
    const forms = known.get(font)?.get(text)
    return !TELLS_NOTHING.test(text) && !!forms?.get(code) && forms.size > 1
  }
}

/**
 * `letters` as they are drawn, without marks. Answers the strokes that a font drew, each with the letter on its left. Where
 * none stands there, or several strokes, they were typed: "بـ" is read as 'ب"'.
 */
export function strokesIn(letters: readonly Cluster[]): Map<Cluster, Cluster> {
  const strokes = new Map<Cluster, Cluster>()
  const isJoined = joinedIn(letters)
  for (let i = letters.length - 2; i >= 0; i--) {
    const [left, sign, right] = [letters[i - 1], letters[i]!, letters[i + 1]!]
    const isTyped = right.text === STROKE && right.source === 'none'
    const isOnKaf = sign.text === STROKE && right.text === 'ل' && left?.text === 'ك' // there Amiri has one
    if (sign.source !== 'font' || !(SIGN.test(sign.text) || isOnKaf)) continue
    if (!isBeside(sign, right) || !(isTyped || isJoined(right))) continue
    if (!isTyped && isBeside(left, sign) && isLetter(left)) strokes.set(sign, left)
    else if (!ENDS_WORD.test(sign.text)) Object.assign(sign, { text: STROKE, source: 'none' })
  }
  for (const letter of letters) if (letter.text === STROKE && letter.source === 'none') letter.source = 'font'
  return strokes
}
