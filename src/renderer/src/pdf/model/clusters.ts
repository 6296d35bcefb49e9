// Clusters: the glyphs that together draw a letter with its dots and vowel marks, or a ligature.

import type { ActualTexts } from './actualText'
import { RTL_LETTER, RTL_WORD } from './arabic'
import { placedTexts } from './displacedTexts'
import { strokesIn } from './joiningForms'
import type { Glyph, PageFont } from './operations'
import { signOf } from './signs'

export interface Cluster extends Glyph {
  glyphs: Glyph[]
  /** Where its text comes from; `none` when its letters cannot be told. */
  source: 'font' | 'sign' | 'actualText' | 'none'
  isStretched?: boolean // by strokes, as far as its line asked for
  blanks?: number // one after the other, where it stands for more than one
}

const MIN_SPACE_WIDTH = 0.12 // of the font size, as are the next ones
const MIN_LETTER_WIDTH = 0.01
const MARK_INK = 0.1 // an Arabic mark's middle, right of its origin
const MARK_REACH = 1.5
const CLEAR_LEAD = 0.4
const STROKE_PLAY = 0.2
const COPY_REACH = 0.15
const COPY_ASIDE = 0.005

const INK_BAND = 16 // points of a page's height whose letters are looked through together
const bandOf = (baseline: number) => Math.floor(baseline / INK_BAND)

const MAX_STROKES = 100 // in a row
const BARE_ALEF = /^\u0644?\u0627$/ // also on its lam
const MOST_CLIMB = 0.8 // of joined letters
const SAME_STEP = 0.02
const INK_GAP = 0.12
const MARK_LEAD = 0.25 // of a letter whose mark begins before it
const BESIDE_INK = 0.1
const OVER_FIGURE = 0.05
const ON_LAM = 0.2 // of the width of a lam-alef, from its left
const ON_ALEF = 0.05 // of the font size, beside it
const MOST_LOST = 0.1 // marks for each letter: a vowel mark here and there tells nothing of the letters
const JOINED_LETTER = /[\u0620-\u064a\u066e-\u06d3]/

/** Ligatures, presentation forms and radicals; not all of NFKC, which would make m² into m2. */
const SHAPED = /[\u2f00-\u2fdf\ufb00-\ufdf9\ufe70-\ufefc]/g
const UNSEEN = /[\u061c\u200b\u200e\u200f\u202a-\u202e\u2066-\u2069\ufeff]/g
const NO_LETTER = /[\p{Cc}\p{Co}\p{Cn}\p{Cs}\ufffd]/u
const JOINER = /^[\u200c\u200d]+$/
const MARKS = /^[\p{Mn}\u200c\u200d]+$/u
const MARKED_LIGATURE = /[\u0621-\u064a]\p{Mn}+[\u0621-\u064a]/u
const LAM_ALEF = /^(\u0644\p{Mn}*)([\u0622\u0623\u0625\u0627\u0671]\p{Mn}*)$/u
const HAMZA_ON_LAM = /^\u0644[\u0622\u0623\u0625]$/
const HAMZA = /([\u0627\u0648\u064a])(\p{Mn}*?)([\u0653-\u0655])/u // or a madda, drawn apart

/** A mark's presentation form begins with a blank or a tatweel to stand on. */
export const plain = (text: string) =>
  text
    .replace(SHAPED, form => form.normalize('NFKC').replace(/^[ \u0640](?=\p{Mn})/u, ''))
    .replace(UNSEEN, '')
    .replace(/\s+/g, ' ')
    .replace(/^[\p{Mn}\u200c\u200d]+\p{L}$/u, marked => [...marked].reverse().join('')) // told from the left

export const isBlank = ({ text }: Glyph) => text === ' '
export const endOf = ({ x, w }: { x: number; w: number }) => x + w
const hasWidth = ({ w, size }: Glyph) => w >= MIN_LETTER_WIDTH * size

/** Glyphs that one text stands for, or one glyph that its font names. */
interface Piece {
  glyphs: Glyph[]
  text: string | null
}

/** Those of one text object after another, where no text reaches further. */
function runsOf(glyphs: readonly Glyph[], actualTexts: ActualTexts): Glyph[][] {
  const runs: Glyph[][] = []
  for (const glyph of glyphs) {
    const { object, span } = glyph
    const run = runs.at(-1)
    const last = run?.at(-1)
    const isOfSpan = span !== undefined && span === last?.span && !!actualTexts[span]
    if (run && (object === last!.object || isOfSpan)) run.push(glyph)
    else runs.push([glyph])
  }
  return runs
}

function piecesOf(run: readonly Glyph[], actualTexts: ActualTexts): Piece[] {
  const pieces: Piece[] = []
  for (let from = 0, to = 1; from < run.length; from = to++) {
    const { span } = run[from]!
    const text = (span === undefined ? null : actualTexts[span]) ?? null
    if (text) while (to < run.length && run[to]!.span === span) to++
    pieces.push({ glyphs: run.slice(from, to), text })
  }
  return pieces
}

function withTextsPlaced(pieces: Piece[]): Piece[] {
  const names = pieces.map(({ glyphs }) => byFont(glyphs[0]!).text)
  if (!names.some(name => RTL_LETTER.test(name))) return pieces
  const texts = pieces.map(({ text }, i) => (text === null ? names[i]! : plain(text)))
  const placed = placedTexts(texts, names)
  return placed ? pieces.map(({ glyphs }, i) => ({ glyphs, text: placed[i]! })) : pieces
}

/**
 * Where this program prints Arabic, letters without ink stand over that of their word. Once another program has printed the
 * page, they have lost their widths, and some blanks are left out: each reaches to the next one or to the end of the ink.
 */
function restoreWidths(drawn: readonly Glyph[]): void {
  const wide = new Set(drawn.filter(hasWidth).map(glyph => glyph.font))
  const ink = drawn.filter(glyph => isInk(glyph) && hasWidth(glyph)).sort((a, b) => a.x - b.x)
  const letters = drawn.filter(glyph => !isInk(glyph))
  const isOpen = ({ font, text }: Glyph) => !wide.has(font) && !MARKS.test(text)
  const isOnLine = (a: Glyph, b: Glyph) => Math.abs(a.baseline - b.baseline) < a.size / 2
  const isUnder = (one: Glyph, { baseline, size }: Glyph) =>
    baseline - one.baseline < MOST_CLIMB * size && one.baseline - baseline < size / 2
  if (!ink.length) return
  for (const [i, letter] of letters.entries()) {
    if (!isOpen(letter)) continue
    let end = letter.x
    for (const glyph of ink) {
      if (glyph.x > end + (end > letter.x ? INK_GAP : MARK_LEAD) * letter.size) break
      if (isUnder(glyph, letter)) end = Math.max(end, endOf(glyph))
    }
    const [last, next] = [letters[i - 1], letters[i + 1]]
    const isBeside = next && next.x > letter.x && isOnLine(letter, next)
    const step = last && isOpen(last) && isOnLine(last, letter) ? letter.x - last.x : 0
    const isEven = isBeside && Math.abs(next.x - letter.x - step) < SAME_STEP * letter.size
    const isParted = !isBeside || (!isEven && next.x - end > INK_GAP * letter.size)
    letter.w = (isParted ? end : next.x) - letter.x
  }
}

/** In drawing order. */
export function clustersOf(drawn: readonly Glyph[], actualTexts: ActualTexts): Cluster[] {
  restoreWidths(drawn)
  const clusters: Cluster[] = []
  for (const run of runsOf(
    drawn.filter(glyph => !isInk(glyph)),
    actualTexts,
  )) {
    const pieces = piecesOf(run, actualTexts)
    for (const { glyphs, text } of pieces.some(piece => piece.text) ? withTextsPlaced(pieces) : pieces) {
      const whole = text && spelledOut(glyphs, plain(text))
      if (whole) clusters.push(whole)
      else
        for (const glyph of glyphs)
          clusters.push(
            text === '' && !hasWidth(glyph)
              ? textless(glyph)
              : isUnnamedMark(glyph)
                ? { ...textless(glyph), source: 'none' }
                : byFont(glyph),
          )
    }
  }
  // A stroke without a name may be taken for a blank, by its code.
  const inked = withLostLetters(clusters).filter(
    cluster => isSeen(cluster) || isNamedByCode(cluster.glyphs[0]!),
  )
  const letters = withoutStrokes(withMarksPlaced(withAlefsJoined(withStrokesJoined(inked).filter(isSeen))))
  return withInk(withCopiesJoined(letters), drawn.filter(isInk))
}

function withoutStrokes(letters: Cluster[]): Cluster[] {
  const strokes = strokesIn(letters)
  for (const [stroke, letter] of strokes) {
    letter.w = endOf(stroke) - letter.x
    letter.glyphs = [...letter.glyphs, ...stroke.glyphs]
  }
  return strokes.size ? letters.filter(letter => !strokes.has(letter)) : letters
}

/** Text that is drawn over itself, to look bold or to have a shadow, is there once: as its uppermost letters. */
function withCopiesJoined(letters: Cluster[]): Cluster[] {
  const known = new Map<string, Cluster[]>()
  const under = new Set<Cluster>()
  for (const [i, letter] of letters.entries()) {
    const { text, x, w, baseline, size, color, object } = letter
    const last = letters[i - 1]
    const band = bandOf(baseline)
    const reach = COPY_REACH * size
    const copy = [band - 1, band, band + 1]
      .flatMap(near => known.get(`${near} ${text}`) ?? [])
      .find(
        other =>
          !under.has(other) &&
          !(other === last && other.object === object) && // letters that stand close
          Math.abs(other.x - x) < Math.min(reach, w / 2) &&
          Math.abs(other.baseline - baseline) < reach &&
          Math.abs(other.size - size) < reach,
      )
    if (copy) {
      under.add(copy)
      letter.glyphs = [...copy.glyphs, ...letter.glyphs]
      letter.isThickened ||= copy.color === color && Math.abs(copy.x - x) > COPY_ASIDE * size
    }
    const others = known.get(`${band} ${text}`)
    if (others) others.push(letter)
    else known.set(`${band} ${text}`, [letter])
  }
  return under.size ? letters.filter(letter => !under.has(letter)) : letters
}

/** What is drawn for a word whose letters stand over it in blanks, as this program prints Arabic. */
const isInk = ({ text }: Glyph) => text !== '' && text.replace(UNSEEN, '') === ''

/** Then its own font draws nothing for it. A font that draws its letters may write direction marks among them. */
export const isOverInk = ({ glyphs, font }: Cluster) =>
  glyphs.some(glyph => isInk(glyph) && glyph.font !== font)

/**
 * Ink belongs to the letter that it stands under, and leaves the page with it. Programs that print such a page anew may lose
 * a letter: then nobody knows what the ink beside its neighbour says.
 */
function withInk(letters: Cluster[], ink: readonly Glyph[]): Cluster[] {
  if (!ink.length) return letters
  const bands = new Map<number, Cluster[]>()
  for (const letter of letters) {
    if (isBlank(letter)) continue
    const band = bandOf(letter.baseline)
    const others = bands.get(band)
    if (others) others.push(letter)
    else bands.set(band, [letter])
  }
  const isLevel = (a: Glyph, b: Glyph) => Math.abs(a.baseline - b.baseline) < BESIDE_INK * a.size
  for (const glyph of ink) {
    const reach = MARK_REACH * glyph.size
    let [nearest, least]: [Cluster | undefined, number] = [undefined, reach]
    const middle = glyph.x + glyph.w / 2
    let isRead = false
    for (let band = bandOf(glyph.baseline - reach); band <= bandOf(glyph.baseline + reach); band++)
      for (const letter of bands.get(band) ?? []) {
        const aside = Math.max(0, letter.x - glyph.x, glyph.x - endOf(letter))
        const far = aside + Math.abs(letter.baseline - glyph.baseline)
        if (far < least) [nearest, least] = [letter, far]
        const play = BESIDE_INK * letter.size
        isRead ||= isLevel(letter, glyph) && letter.x - play < middle && middle < endOf(letter) + play
      }
    nearest?.glyphs.push(glyph)
    if (nearest && !isRead && hasWidth(glyph) && nearest.font !== glyph.font && isLevel(nearest, glyph))
      nearest.source = 'none'
  }
  return letters
}

const LIGATURE = /^(?:[a-z]{2,3}|[\u0621-\u0652]{2})$/i

/** Ghostscript 10.00 turns the bytes of a ligature's letters around, and for the last two of three writes their sum. */
function named(text: string): string {
  if (text.length !== 2) return text
  const [first, last] = [text.charCodeAt(0), text.charCodeAt(1)].map(
    code => ((code & 0xff) << 8) | (code >> 8),
  )
  const isSum = last! > 0x7f && last! < 0x100 // ffi, ffl, tti: the second letter is the first one once more
  const letters = String.fromCharCode(first!, ...(isSum ? [first!, last! - first!] : [last!]))
  return LIGATURE.test(letters) ? letters : text
}

/** Ghostscript 10.00 also loses half of a vowel mark at the end of a name, and "أيام" is read as "أ⍏يام". */
const isHalved = (text: string) =>
  /[\u0621-\u064a]/.test(text) && /[^\p{Script=Arabic}\p{M}\p{Cf}\u0640\s]/u.test(text)

/** A ligature is named as it was first used, but its marks are drawn apart: "سلام" would be read as "سلًام". */
const bare = (text: string) => (MARKED_LIGATURE.test(text) ? text.replace(/\p{Mn}/gu, '') : text)

function byFont(glyph: Glyph): Cluster {
  const sign = signOf(glyph)
  const text = bare(plain(sign ?? named(glyph.text))).replace('\u00ad', '-') // a soft hyphen that is drawn
  const isTold = glyph.text !== '' && sign !== '' && !NO_LETTER.test(text) && !isHalved(text)
  const source = isTold ? (sign ? 'sign' : 'font') : 'none'
  return { ...glyph, text: isTold ? text : '\ufffd', glyphs: [glyph], source }
}

const isTextless = ({ text, source }: Cluster) => text === '' && source !== 'font'

/** What its font does not name has its number as text. No typed sign is drawn without a width. */
const isUnnamedMark = (glyph: Glyph) =>
  !hasWidth(glyph) && /^[\x01-\x1f!-\x9f\u00a1-\u00ff]$/.test(glyph.text)

/** Dots that are drawn apart from their letter: the file says that they have no text of their own. */
const textless = (glyph: Glyph): Cluster => ({ ...glyph, text: '', glyphs: [glyph], source: 'actualText' })

/**
 * Where a font draws dots apart, one name stands for all letters that differ by them alone, and "البند" is read as
 * "إلنند". Programs tell the letters beside it; a file that was printed to another has lost them, and the dots' text.
 */
function withLostLetters(clusters: readonly Cluster[]): readonly Cluster[] {
  const dots = new Map<PageFont, number>()
  const named = new Map<PageFont, number>()
  const told = new Set<PageFont>()
  const count = (counts: Map<PageFont, number>, font: PageFont) =>
    counts.set(font, (counts.get(font) ?? 0) + 1)
  const isNamed = ({ text, source }: Cluster) => source === 'font' && RTL_WORD.test(text)
  for (const cluster of clusters) {
    const { text, source, font } = cluster
    if (isNamed(cluster)) count(named, font)
    else if (source === 'actualText' && text) told.add(font)
    else if (isTextless(cluster)) count(dots, font)
  }
  const isLost = (font: PageFont) =>
    !told.has(font) && (dots.get(font) ?? 0) > MOST_LOST * (named.get(font) ?? 0)
  /** A hamza may be drawn apart, too. */
  const isLostAlef = (letter: Cluster, i: number) =>
    BARE_ALEF.test(letter.text) &&
    !told.has(letter.font) &&
    [clusters[i - 1], clusters[i + 1]].some(
      mark =>
        !!mark && isTextless(mark) && mark.x > letter.x - ON_ALEF * letter.size && mark.x < endOf(letter),
    )
  const apart = new Set(clusters.filter(isLostAlef).map(cluster => cluster.font))
  /** Named as it was first used, "الاسم" is read as "الأسم". */
  const isOnLam = ({ font, glyphs }: Cluster) => apart.has(font) && HAMZA_ON_LAM.test(glyphs[0]!.text)
  return clusters.map(cluster =>
    (isTextless(cluster) && !told.has(cluster.font)) ||
    (isNamed(cluster) && (isLost(cluster.font) || isOnLam(cluster)))
      ? { ...cluster, source: 'none' }
      : cluster,
  )
}

/** Nothing where the text is not that of one place in a word: a whole sentence, a hyphen at a line's end. */
function spelledOut(glyphs: Glyph[], text: string): Cluster | undefined {
  if (/\S \S|\u00ad/.test(text) || NO_LETTER.test(text)) return undefined
  const body = glyphs.reduce((widest, glyph) => (glyph.w > widest.w ? glyph : widest))
  if (glyphs.some(glyph => Math.abs(glyph.baseline - body.baseline) > MARK_REACH * body.size))
    return undefined
  const wide = glyphs.filter(glyph => glyph === body || hasWidth(glyph))
  const x = Math.min(...wide.map(glyph => glyph.x))
  return { ...body, text, x, w: Math.max(...wide.map(endOf)) - x, glyphs, source: 'actualText' }
}

const isWideBlank = (glyph: Glyph) => isBlank(glyph) && glyph.w >= MIN_SPACE_WIDTH * glyph.size
const isSeen = (cluster: Cluster) =>
  isBlank(cluster) ? isWideBlank(cluster) : cluster.text !== '' || cluster.source !== 'font'

const STROKE = 'ـ'
const SIGN = /^[ -~\u00a1-\u00bf]$/
const ASCII = /^[ -~]$/ // the other signs have another code in MacRoman
const isNamedByCode = ({ text, code }: Glyph) => code !== undefined && text === String.fromCharCode(code)

/**
 * Some programs justify Arabic lines by strokes between joined letters. They belong to the letter on their left. Either
 * their font does not name them, which shows only if it numbers its glyphs in an order of its own, or they stand over
 * each other, which typed signs never do: once such a file was printed to another, their name is any sign. A font's
 * only blank is no stroke: small libraries leave it its usual number, and no other glyph.
 */
function withStrokesJoined(clusters: readonly Cluster[]): Cluster[] {
  const renumbered = new Set<PageFont>()
  const namingBlanks = new Set<PageFont>()
  const justifying = new Map<PageFont, Set<string>>()
  const copying = new Set<PageFont>() // every letter, to look bold
  for (const [i, { text, font, x, w, glyphs }] of clusters.entries()) {
    if (ASCII.test(text) && !isNamedByCode(glyphs[0]!)) {
      renumbered.add(font)
      if (text === ' ') namingBlanks.add(font)
    }
    const next = clusters[i + 1]
    const isOver = next?.text === text && next.font === font && Math.abs(next.x - x) < w / 2
    if (isOver && /[\p{L}\p{N}]/u.test(text) && text !== STROKE) copying.add(font)
    if (isOver && (text === STROKE || (SIGN.test(text) && text !== ' ')))
      justifying.set(font, (justifying.get(font) ?? new Set()).add(text))
  }
  const isUnnamed = (glyph: Glyph) =>
    renumbered.has(glyph.font) &&
    isNamedByCode(glyph) &&
    (namingBlanks.has(glyph.font) || !isWideBlank(glyph))
  const isJustifying = ({ text, font }: Cluster) => !!justifying.get(font)?.has(text)
  const isStroke = (cluster: Cluster) => {
    const { text, source, glyphs } = cluster
    return (
      glyphs.length === 1 &&
      hasWidth(glyphs[0]!) &&
      (text === STROKE || source !== 'actualText') &&
      (isJustifying(cluster) || (text !== STROKE && isUnnamed(glyphs[0]!)))
    )
  }
  const isJoinedTo = (right: Cluster, stroke: Cluster) =>
    JOINED_LETTER.test(right.text) &&
    Math.abs(right.baseline - stroke.baseline) < right.size &&
    (isJustifying(stroke) || !(STANDS_APART.test(right.text) || right.glyphs.some(endsWord)))
  const letters: Cluster[] = []
  for (const [i, cluster] of clusters.entries()) {
    const last = letters.findLast(other => !isMark(other))
    const next = isStroke(cluster) && clusters.slice(i, i + MAX_STROKES).find(c => !isStroke(c) && !isMark(c))
    if (next && last && isJoined(last, cluster) && isJoinedTo(next, cluster)) {
      last.w = Math.max(endOf(last), endOf(cluster)) - last.x
      last.glyphs = [...last.glyphs, ...cluster.glyphs]
      last.isStretched = true
    } else if (!isFiller(clusters, i, isJustifying(cluster) && !copying.has(cluster.font)))
      letters.push(cluster)
  }
  return letters
}

/** Programs draw such strokes also between a blank and "2%" in an Arabic line, which has the percent sign on its left. */
function isFiller(clusters: readonly Cluster[], at: number, isDoubled: boolean): boolean {
  const sign = clusters[at]!
  if (!/^[!-/:-~\u00a1-\u00bf]$/.test(sign.text)) return false
  let [from, to] = [at, at]
  while (clusters[from - 1]?.text === sign.text) from--
  while (clusters[to + 1]?.text === sign.text) to++
  const [blank, last, next] = [clusters[from - 1], clusters[to]!, clusters[to + 1]]
  return (
    !!blank &&
    isBlank(blank) &&
    !!next &&
    next.text === '%' &&
    [clusters[from - 2], clusters[to + 2]].some(
      digit => /^\d$/.test(digit?.text ?? '') && digit!.x > next.x,
    ) &&
    next.x > last.x &&
    (isDoubled || endOf(last) - next.x > OVER_FIGURE * last.size) &&
    Math.abs(next.baseline - last.baseline) < last.size / 2
  )
}

const STANDS_APART = /[\u0621-\u0625\u0627\u0629\u062f-\u0632\u0648]\p{Mn}*$/u // from the next letter

/** Presentation forms come one after the other: alone, at a word's end, at its beginning, within it. */
function endsWord({ text }: Glyph): boolean {
  const letter = text.normalize('NFKC')
  const before = (steps: number) => String.fromCharCode(text.charCodeAt(0) - steps).normalize('NFKC')
  return /^[\ufe80-\ufefc]$/.test(text) && (before(1) !== letter || before(2) !== letter)
}

const isJoined = (letter: Cluster, stroke: Cluster) =>
  RTL_WORD.test(letter.text) && stroke.x - endOf(letter) < STROKE_PLAY * stroke.size && letter.x <= stroke.x

const LAM = /^\u0644\p{Mn}*$/u
const ALEF = /^[\u0622\u0623\u0625\u0627\u0671]$/

/** Of letters drawn from the right, the next one is another letter of the word, further left. */
const isOnLam = (alef: Cluster, lam: Cluster | undefined) =>
  lam &&
  LAM.test(lam.text) &&
  alef.x < lam.x + lam.w / 2 &&
  Math.abs(alef.baseline - lam.baseline) < lam.size / 2

/** Some fonts draw a lam-alef as an alef without a width, and then its lam, each behind its marks. */
function withAlefsJoined(clusters: readonly Cluster[]): Cluster[] {
  const letters: Cluster[] = []
  for (let at = 0; at < clusters.length; at++) {
    const cluster = clusters[at]!
    let lam = at
    if (ALEF.test(cluster.text) && !hasWidth(cluster))
      do lam++
      while (MARKS.test(clusters[lam]?.text ?? ''))
    if (lam === at || !isOnLam(cluster, clusters[lam])) letters.push(cluster)
    else {
      const read = clusters.slice(at, lam + 1).reverse()
      const [text, glyphs] = [read.map(part => part.text).join(''), read.flatMap(part => part.glyphs)]
      letters.push({ ...clusters[lam]!, text, glyphs })
      at = lam
    }
  }
  return letters
}

interface LooseMark {
  mark: Cluster
  before?: Cluster
  next?: Cluster
}

const isMark = (cluster: Cluster) =>
  !cluster.text || MARKS.test(cluster.text) || (!hasWidth(cluster) && cluster.source !== 'actualText')

/** What takes no room stands on the letter that is drawn just before or after it. */
function withMarksPlaced(clusters: readonly Cluster[]): Cluster[] {
  const letters: Cluster[] = []
  const places: [Cluster, number][] = []
  for (const cluster of clusters) {
    if (isMark(cluster)) places.push([cluster, letters.length])
    else letters.push(cluster)
  }
  const loose = places.map(([mark, at]): LooseMark => ({ mark, before: letters[at - 1], next: letters[at] }))
  // A mark's origin says little about its letter, but a program keeps to one order: the clear cases tell which.
  const votes = loose
    .filter(({ mark }) => RTL_LETTER.test(mark.text))
    .map(nearerToNext)
    .reduce((sum, lead) => sum + (Math.abs(lead) > CLEAR_LEAD ? Math.sign(lead) : 0), 0)
  // Where they do not, letters that are drawn from the right come as they are typed, each before its marks.
  const rightward = loose.reduce(
    (sum, { before, next }) => sum + (before && next ? Math.sign(next.x - before.x) : 0),
    0,
  )
  const isAhead = votes ? votes > 0 : rightward >= 0
  const isOfNext = (one: LooseMark) => {
    // A joiner has no ink. It follows the letter that is read before it.
    if (JOINER.test(one.mark.text)) return RTL_LETTER.test(one.next?.text ?? '')
    return nearerToNext(one) > (isAhead && RTL_LETTER.test(one.mark.text) ? -CLEAR_LEAD : CLEAR_LEAD)
  }
  const [ofNext, ofBefore] = [loose.filter(isOfNext), loose.filter(one => !isOfNext(one))]
  for (const { mark, before } of ofBefore) attach(mark, before)
  for (const { mark, next } of ofNext.reverse()) attach(mark, next) // drawn from the left, the last one comes first
  return letters
}

const nearerToNext = ({ mark, before, next }: LooseMark) => distance(mark, before) - distance(mark, next)

/** In font sizes; a blank counts as far away. */
function distance(mark: Cluster, letter: Cluster | undefined): number {
  if (!letter || Math.abs(letter.baseline - mark.baseline) > MARK_REACH * letter.size) return Infinity
  const side = RTL_LETTER.test(mark.text) ? 1 : -1
  const ink = mark.x + (hasWidth(mark) ? mark.w / 2 : side * MARK_INK * mark.size)
  return Math.max(0, letter.x - ink, ink - endOf(letter)) / letter.size + (isBlank(letter) ? 1 : 0)
}

/** The place of a mark on a lam-alef tells which of the two has it. */
function withMark({ text, x, w }: Cluster, mark: Cluster): string {
  const [, lam, alef] = LAM_ALEF.exec(text) ?? []
  if (lam && mark.x > x + ON_LAM * w && !HAMZA.test(alef + mark.text)) return lam + mark.text + alef
  return (text + mark.text).replace(
    HAMZA,
    (_all, letter, marks, hamza) => (letter + hamza).normalize() + marks,
  )
}

function attach(mark: Cluster, letter: Cluster | undefined): void {
  if (!letter || distance(mark, letter) > MARK_REACH) return
  letter.glyphs = [...letter.glyphs, ...mark.glyphs]
  letter.text = withMark(letter, mark)
  if (mark.source === 'none' || (mark.text && !MARKS.test(mark.text))) letter.source = 'none' // nothing explains it
  if (!hasWidth(mark)) return
  const end = Math.max(endOf(letter), endOf(mark))
  letter.x = Math.min(letter.x, mark.x)
  letter.w = end - letter.x
}
