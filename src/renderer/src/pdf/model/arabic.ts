// Reading order: the text that, typed in one direction or the other, is drawn as a line stands on the page.

import bidiFactory from 'bidi-js'

export const RTL_LETTER = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufeff]/

/** A letter with its marks, a ligature or a blank. */
export interface Sign {
  text: string
  object: number // the text object that draws it: programs begin a new one where the direction turns, or the font
  font?: unknown
  color?: unknown
  source: string // `actualText` is what was typed; a font may name a mirrored bracket by its shape
}

export interface Reading {
  text: string
  rtl: boolean
  order: readonly number[] // the places of its signs in the line, in the order in which they are read
  letters: readonly string[] // the text of each, its brackets turned as they were typed
}

interface Naming {
  byShape: RegExp
  isTurned?: boolean // in Latin text
}

/** Whether a Latin run that came to the sign at `last` goes on to the one at `next`. */
type Joining = (signs: readonly Sign[], last: number, next: number) => boolean

const bidi = bidiFactory()

/** A letter alone: the Arabic comma and digits are none. */
export const RTL_WORD = /(?=\p{L})[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufeff]/u
const MISPLACED = [
  /(?:^|\s)[.,:;!?،؛؟](?=\s*[([{«]?[\p{L}\p{N}])/gu,
  /[([{«](?=[\s.,،]|$)/g,
  /(?:^|\s)[)\]}»]/g,
  /^[.,:;!?،؛؟]+[)\]}»]/g,
  /^[^(]*\).*\(|^[^[]*\].*\[|^[^«]*».*«/g,
]

const LEADING_STOP = /^[.,:;!?،؛؟]/
/** "< 200" in a right-to-left paragraph: it is drawn with the sign behind, and turned. */
const TURNED_LIMIT = /\p{Nd}\s*[<>≤≥]$/u
const OPENING = '([{«'
const CLOSING = ')]}»'

/**
 * Which signs a font may name by their shape: none, all, or some. The others are named as they were typed in Arabic text,
 * perhaps even where they stand in Latin text.
 */
const NAMINGS: readonly Naming[] = [
  { byShape: /$^/ },
  { byShape: /^/ },
  { byShape: /[()[\]{}]/ },
  { byShape: /[«»]/ },
  { byShape: /$^/, isTurned: true },
]

/** "Windows 10" and "16 GB" look alike among Arabic words. Tried in this order: which signs are one Latin run. */
const JOININGS: readonly Joining[] = [isDrawnOn, () => true, () => false]

/** What stands behind its number: 16 GB, 12 km, 10:30 AM. Other words go before it, as Windows 10 and USD 500. */
const UNIT =
  /(?:^|[^\p{L}\p{N}])(?:[kKMGT]i?[Bb]|[cdkmµμn]?m|[kmµμ]?g|[cdm]?l|mL|[kM]?Wh?|[kMG]?Hz|mAh?|k?V|dB|[kMG]?bps|ms|min|s|h|[AaPp][Mm]|ft|lb|px|pt|dpi|rpm)$/u

/**
 * Browsers end a text object where the font changes, too: then the sign between the two tells, which goes along with one
 * of them. If it stands alone, in a third font, nothing does but the word, and neither where a program draws Arabic
 * letters in the same object.
 */
function isDrawnOn(signs: readonly Sign[], last: number, next: number): boolean {
  const [from, to] = [signs[last]!, signs[next]!]
  const word = signs.slice(0, last + 1).map(sign => sign.text)
  const isUnit = UNIT.test(word.join(''))
  if (signs.some(({ object, text }) => object === from.object && RTL_LETTER.test(text))) return !isUnit
  if (from.object === to.object) return true
  if (signs.slice(last + 1, next).some(({ object }) => object === from.object || object === to.object))
    return true
  const mixesFonts = ({ object, font }: Sign, i: number) =>
    object === signs[i + 1]?.object && font !== signs[i + 1]!.font
  if (signs.some(mixesFonts)) return false
  const run = signs.slice(last, next + 1)
  if (run.some((sign, i) => i && sign.object !== run[i - 1]!.object && sign.font === run[i - 1]!.font))
    return false
  return run.length < 3 || !isUnit
}

/** One code unit that the bidirectional algorithm treats as it would the sign. */
function standIn({ text }: Pick<Sign, 'text'>): string {
  if (text.codePointAt(0)! <= 0xffff) return text[0]!
  return /^\p{L}/u.test(text) ? 'a' : '*'
}

const mirrored = (text: string) => bidi.getMirroredCharacter(text) ?? text
const isLatin = (char: string) => bidi.getBidiCharTypeName(char) === 'L'

/** Above 0 when most words are right to left, below 0 when most are not. */
export function leaning(text: string): number {
  const words = text.split(' ').filter(word => /\p{L}/u.test(word))
  return words.reduce((sum, word) => sum + (RTL_WORD.test(word) ? 1 : -1), 0)
}

const faultsIn = (text: string) =>
  MISPLACED.reduce((sum, pattern) => sum + (text.match(pattern)?.length ?? 0), 0)

/** Brackets that open nothing or close nothing are turned. */
function paired(letters: readonly string[]): string[] {
  const turned = [...letters]
  const open: number[] = []
  for (const [at, letter] of letters.entries()) {
    if (OPENING.includes(letter)) open.push(at)
    else if (CLOSING.includes(letter)) {
      if (letters[open.at(-1) ?? -1] === mirrored(letter)) open.pop()
      else turned[at] = mirrored(letter)
    }
  }
  for (const at of open) turned[at] = mirrored(letters[at]!)
  return turned
}

/**
 * A line without a right-to-left letter reads as it is drawn. In a right-to-left paragraph its brackets were drawn
 * turned, but a font may name them as they were typed: "(5,000)" is then found as ")5,000(".
 */
function readAsDrawn(signs: readonly Sign[], isRtlAround: boolean): Reading {
  const drawn = signs.map(sign => sign.text)
  const ways = isRtlAround ? [drawn, paired(drawn), drawn.map(mirrored)] : [drawn]
  const faults = ways.map(letters => faultsIn(letters.join('')))
  const letters = ways[faults.indexOf(Math.min(...faults))]!
  return { text: letters.join(''), rtl: false, order: [...signs.keys()], letters }
}

/** With groups of three digits after a shorter one: among Arabic, an ordinary blank would have turned them round. */
const GROUPED_NUMBER = /(?<!\p{Nd} ?|[.,:/-])\p{Nd}{1,2}(?: \p{Nd}{3})+(?! ?\p{Nd}|[:/-])/gu
const HARD_BLANK = '\u00a0'

/** Fonts name the blanks that keep such a number together as any other. */
function withHardBlanks(signs: readonly Sign[]): readonly Sign[] {
  const known = [...signs]
  for (const { 0: number, index } of signs.map(standIn).join('').matchAll(GROUPED_NUMBER))
    for (let at = index; at < index + number.length; at++)
      if (signs[at]!.text === ' ') known[at] = { ...signs[at]!, text: HARD_BLANK }
  return known
}

/**
 * `signs` stand from left to right. Nothing when no typed text is drawn like that. `namesTyped`: the file's fonts name turned
 * signs as they were typed.
 */
export function readLine(
  drawnSigns: readonly Sign[],
  isRtlAround: boolean,
  namesTyped = false,
): Reading | undefined {
  const isArabic = isRtlAround || drawnSigns.some(({ text }) => RTL_LETTER.test(text))
  const signs = isArabic ? withHardBlanks(drawnSigns) : drawnSigns
  const drawn = signs.map(sign => sign.text).join('')
  if (!RTL_LETTER.test(drawn)) {
    const isLimit = isRtlAround && TURNED_LIMIT.test(drawn)
    const limit =
      isLimit && (namesTyped || signs.at(-1)!.source === 'actualText') && readTyped(signs, [true], Infinity)
    if (limit) return limit
    const asDrawn = readAsDrawn(signs, isRtlAround)
    const isEnd = isRtlAround && LEADING_STOP.test(drawn) // of an Arabic paragraph: a number or a name alone
    return (isEnd && readTyped(signs, [true], faultsIn(asDrawn.text))) || asDrawn
  }
  const likely = isLikelyRtl(drawn, isRtlAround)
  return readTyped(signs, [likely, !likely], Infinity, isRtlAround) ?? readAfterLatin(signs)
}

/**
 * The likeliest text, with fewer misplaced signs than `most`. One sign alone, such as a blank too much or the bracket of a
 * point's number, does not turn the words of an Arabic line round, unless the line would begin with what ends a sentence, or
 * the text around runs from the left.
 */
function readTyped(
  signs: readonly Sign[],
  ways: readonly boolean[],
  most: number,
  isRtlAround = true,
): Reading | undefined {
  const isArabic = isRtlAround && isMostlyArabic(signs.map(sign => sign.text).join(''))
  let [best, fewest]: [Reading | undefined, number] = [undefined, most]
  for (const rtl of ways) {
    const likelier = (rtl !== ways[0] && best?.text) || ''
    const isInOrder = isArabic && !!likelier && !LEADING_STOP.test(likelier)
    for (const naming of NAMINGS)
      for (const joining of JOININGS) {
        const reading = typed(signs, rtl, naming, joining)
        if (!reading) continue
        const isTurned = isInOrder && lettersIn(reading.text) !== lettersIn(likelier)
        const faults: number = faultsIn(reading.text) + Number(isTurned)
        if (!faults) return reading
        if (faults < fewest) [best, fewest] = [reading, faults]
      }
  }
  return best
}

const NUMBER_BEFORE_ARABIC = /(?<=\s)\d+(?= [\u0621-\u064a])/g
const ARABIC_DIGIT = '\u0661'

const lettersIn = (text: string) => text.replace(/\P{L}/gu, '')

/** It also begins and ends so. */
const isMostlyArabic = (drawn: string) => {
  const letters = lettersIn(drawn)
  return RTL_WORD.test(letters[0] ?? '') && RTL_WORD.test(letters.at(-1) ?? '') && leaning(drawn) > 0
}

const ARABIC: Sign = { text: 'ب', object: -1, source: 'actualText' }

/**
 * The same line as a later one of its paragraph: after Arabic, 2026-114 at its start was typed 114-2026. Nothing when
 * that makes no difference.
 */
export function readAfterArabic(signs: readonly Sign[], alone: Reading): Reading | undefined {
  if (!alone.rtl || !/^\P{L}*\d/u.test(alone.text)) return undefined
  const reading = readLine([...signs, ARABIC], true)
  if (reading?.order[0] !== signs.length) return undefined
  const text = reading.text.slice(ARABIC.text.length)
  if (text === alone.text) return undefined
  return { ...reading, text, order: reading.order.slice(1), letters: reading.letters.slice(1) }
}

const LATIN: Sign = { text: 'a', object: -1, source: 'actualText' }
const LATIN_MARK = '\u200e'

/** Without the sign at `place`, which was only put there to read the others. */
function without(reading: Reading, place: number): Pick<Reading, 'order' | 'letters'> {
  const at = reading.order.indexOf(place)
  return {
    order: reading.order.toSpliced(at, 1).map(other => (other > place ? other - 1 : other)),
    letters: reading.letters.toSpliced(at, 1),
  }
}

/**
 * A line that only goes on from a Latin word, as "5 mg" from the name of a drug at the end of the line above. Alone it is
 * laid out like that after a mark that stands for the word.
 */
function readAfterLatin(signs: readonly Sign[]): Reading | undefined {
  const arabic = signs.findLastIndex(({ text }) => RTL_LETTER.test(text))
  const start = signs.findIndex(({ text }, i) => i > arabic && text !== ' ')
  if (start < 0) return undefined
  const reading = readTyped(signs.toSpliced(start, 0, LATIN), [true], Infinity)
  if (reading?.order[0] !== start) return undefined
  const { order, letters } = without(reading, start)
  const marked = letters.with(0, LATIN_MARK + letters[0])
  return { text: marked.join(''), rtl: true, order, letters: marked }
}

/** The same line where its paragraph goes on in Latin letters: "& Palm" at its end was typed Palm &, before Partners. */
export function readBeforeLatin(signs: readonly Sign[], alone: Reading): Reading | undefined {
  if (!alone.rtl) return undefined
  const arabic = signs.findIndex(({ text }) => RTL_LETTER.test(text))
  const end = signs.slice(0, Math.max(0, arabic)).findLastIndex(({ text }) => text !== ' ') + 1
  if (!end || /[\p{L}\p{N}]/u.test(signs[end - 1]!.text)) return undefined
  const reading = readLine(signs.toSpliced(end, 0, LATIN), true)
  if (reading?.order.at(-1) !== end) return undefined
  return { ...reading, ...without(reading, end), text: reading.text.slice(0, -LATIN.text.length) }
}

function isLikelyRtl(drawn: string, isRtlAround: boolean): boolean {
  const letters = drawn.match(/\p{L}/gu)
  if (!letters) return true
  const [left, right] = [RTL_WORD.test(letters[0]), RTL_WORD.test(letters.at(-1)!)]
  if (left !== right) return isRtlAround
  return left || leaning(drawn) > 0
}

/** The places of the characters in the order in which they are drawn, and which of them run right to left. */
function layOut(chars: readonly string[], rtl: boolean) {
  const text = chars.join('')
  const levels = bidi.getEmbeddingLevels(text, rtl ? 'rtl' : 'ltr')
  return {
    order: bidi.getReorderedIndices(text, levels),
    isRtl: (at: number) => levels.levels[at]! % 2 === 1,
  }
}

/** Where the letters of a typed text are drawn, from left to right. */
export const drawnOrder = (letters: readonly string[], rtl = false): readonly number[] =>
  layOut(
    letters.map(text => standIn({ text })),
    rtl,
  ).order

/** Laying out nearly undoes itself: what comes of it counts only if it is drawn as the line is. */
function typed(signs: readonly Sign[], rtl: boolean, naming: Naming, joining: Joining): Reading | undefined {
  const turns = ({ text, source }: Sign, isRtl: boolean) =>
    source !== 'actualText' && (isRtl ? naming.byShape.test(text) : !!naming.isTurned)
  const chars = rtl ? withLatinRuns(signs, joining) : withArabicNumbers(signs, joining)
  const last = signs.length - 1
  const turned = chars.map((char, i) => (turns(signs[i]!, rtl) ? mirrored(char) : char))
  const guess = layOut(rtl ? turned.reverse() : turned, rtl)
  const order = rtl ? guess.order.reverse() : guess.order
  const places = order.map(at => (rtl ? last - at : at))
  const read = places.map((place, i) => {
    const sign = signs[place]!
    return turns(sign, guess.isRtl(order[i]!)) ? { ...sign, text: mirrored(sign.text) } : sign
  })
  const proof = layOut(read.map(standIn), rtl)
  const isSame = proof.order.every((at, place) => {
    if (places[at] !== place) return false
    const { text } = read[at]!
    return mirrored(text) === text || proof.isRtl(at) === guess.isRtl(order[at]!)
  })
  if (!isSame) return undefined
  const letters = read.map(sign => sign.text)
  return { text: letters.join(''), rtl, order: places, letters }
}

/**
 * "No. / طلب رقم 15" and "No. / 15 طلب رقم" look alike. Programs draw each direction by itself: if the number goes with the
 * Arabic words, it is drawn alone, and the blank between with them. Otherwise it is alone for its looks.
 */
function withArabicNumbers(signs: readonly Sign[], joining: Joining): string[] {
  const chars = signs.map(standIn)
  if (joining !== isDrawnOn) return chars
  for (const { 0: digits, index } of chars.join('').matchAll(NUMBER_BEFORE_ARABIC)) {
    const end = index + digits.length
    const [before, number, blank, letter] = [index - 1, index, end, end + 1].map(at => signs[at]!)
    const isAlone = number!.object !== before!.object && number!.object !== blank!.object
    if (isAlone && number!.color === before!.color && blank!.object === letter!.object)
      chars.fill(ARABIC_DIGIT, index, end)
  }
  return chars
}

/** Numbers and brackets that go on from a Latin word count as its letters. */
function withLatinRuns(signs: readonly Sign[], joining: Joining): string[] {
  const chars = signs.map(standIn)
  for (let from = 0; from < chars.length; from++) {
    if (!isLatin(chars[from]!)) continue
    let [to, open] = [from, 0]
    for (let at = from + 1; at < chars.length; at++) {
      const char = chars[at]!
      if (RTL_LETTER.test(char)) break
      if ('(['.includes(char)) open++
      const closes = ')]'.includes(char) && open-- > 0
      if (!(closes || isLatin(char) || /\d/.test(char) || (char === '%' && to === at - 1))) continue
      if (!joining(signs, to, at)) break
      to = at
    }
    chars.fill('a', from, to + 1)
    from = to
  }
  return chars
}
