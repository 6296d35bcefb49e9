// Lines: the clusters of a page as they stand beside each other, cut where columns part.

import { RTL_LETTER } from './arabic'
import { type Cluster, endOf, isBlank } from './clusters'
import type { Box } from './geometry'
import type { Rule } from './operations'
import { raisedOver } from './parts'
import { partedFromGround } from './writtenOn'

/** Clusters that are drawn one after the other from the left, without a gap. */
interface TextPiece {
  clusters: Cluster[]
  x: number
  w: number
  baseline: number
  size: number
  drawn: number // its place in drawing order
}

export interface Line {
  clusters: Cluster[] // from left to right, with single blanks and none at either end
  baseline: number
}

// All in font sizes.
const TOUCHING = 0.05
const WORD_GAP = 0.16
const KERNED_GAP = 0.4 // inside an Arabic word, on a line that draws its blanks
const BLANK_PLAY = 0.03
const SPACING_PLAY = 0.1 // around the gap between letters that are set apart: pairs are kerned
const COLUMN_GAP = 1.4
const CELL_GAP = 0.4 // words stand closer
const SAME_LINE = 0.35
const BESIDE = 0.25 // a raised letter and the one that it belongs to
const CURSIVE_RISE = 1 // joined Arabic letters climb
const RULE_REACH = 0.5 // above the baseline, of what a border has to pass
const RULE_PLAY = 0.1 // letters may touch it
const MARKED = 1.3 // the height of a fill that only marks words

const FEWEST_WIDENED = 2 // gaps
const MIN_SPACED = 4 // gaps, to tell letters that are set apart from single ones
const MOST = 0.75

/** Such as a watermark and the lines over it: not of one text, however they stand. */
export const isOtherSize = (a: number, b: number) => Math.max(a, b) > 2 * Math.min(a, b)

const isRtl = (cluster: Cluster) => RTL_LETTER.test(cluster.text)
const middleOf = ({ x, w }: Cluster | TextPiece) => x + w / 2
const isEmpty = (piece: TextPiece) => piece.clusters.every(isBlank)

export const drawnText = ({ clusters }: Pick<Line, 'clusters'>) =>
  clusters.map(cluster => cluster.text).join('')

/** From the top of the page down, each row from left to right. */
export function groupLines(clusters: readonly Cluster[], strokes: readonly Rule[] = []): Line[] {
  const { letters, written, borders } = partedFromGround(clusters)
  const rules = strokes.filter(({ fills }) => !fills?.some(fill => marksWords(fill, letters)))
  const isWritten = (piece: TextPiece) => written.has(piece.clusters[0]!.object)
  const rows: TextPiece[][] = []
  const drawsBlanks = clusters.some(isBlank)
  const pieces = piecesOf(letters, rules).sort((a, b) => a.baseline - b.baseline || a.x - b.x)
  const raised = raisedPieces(pieces, rules)
  for (const piece of pieces) {
    if (raised.has(piece)) continue
    const isOther = (other: TextPiece) =>
      !isEmpty(piece) && !isEmpty(other) && isOtherSize(piece.size, other.size)
    const row = rows.find(
      row =>
        Math.abs(row[0]!.baseline - piece.baseline) < SAME_LINE * row[0]!.size &&
        isWritten(row[0]!) === isWritten(piece) &&
        !row.some(isOther),
    )
    if (row) row.push(piece)
    else rows.push([piece])
  }
  for (const [piece, base] of raised) rows.find(row => row.includes(base))?.push(piece)
  return rows
    .flatMap(row => cutColumns(row, isWritten(row[0]!) ? rules : [...rules, ...borders], drawsBlanks))
    .flatMap(pieces => {
      const line = withoutBullets(joined(pieces))
      return line.length ? [{ clusters: line, baseline: baselineOf(line) }] : []
    })
}

/** Raised and lowered letters, each with the piece that it stands beside: they are of its line. */
function raisedPieces(pieces: readonly TextPiece[], rules: readonly Rule[]): Map<TextPiece, TextPiece> {
  const raised = new Map<TextPiece, TextPiece>()
  const words = pieces.filter(piece => !isEmpty(piece))
  const isBeside = (left: TextPiece, right: TextPiece, size: number) =>
    Math.abs(right.x - endOf(left)) <= BESIDE * size && !isRuled(left, right, rules)
  for (const piece of words) {
    const base = words.find(
      other =>
        raisedOver(piece, other) &&
        (isBeside(other, piece, other.size) || isBeside(piece, other, other.size)),
    )
    if (base) raised.set(piece, base)
  }
  for (const [piece, base] of raised) {
    let root = base
    for (let next = raised.get(root); next && next !== piece; next = raised.get(root)) root = next
    raised.set(piece, root)
  }
  return raised
}

/**
 * The one that most of the width stands on. Joined Arabic letters climb to the right from the last one of their word, which
 * stands on it.
 */
function baselineOf(clusters: readonly Cluster[]): number {
  const widths = new Map<number, number>()
  let [found, most] = [clusters[0]!.baseline, 0]
  const isRising = (left: Cluster | undefined, right: Cluster) =>
    !!left && isRtl(left) && isRtl(right) && left.x < right.x && left.baseline > right.baseline
  for (const [i, cluster] of clusters.entries()) {
    if (isRising(clusters[i - 1], cluster)) continue
    const level = Math.round(cluster.baseline * 10)
    const width =
      (widths.get(level) ?? 0) + (isBlank(cluster) && cluster.glyphs.length ? cluster.size : cluster.w)
    widths.set(level, width)
    if (width > most) [found, most] = [cluster.baseline, width]
  }
  return found
}

function goesOn(last: Cluster, next: Cluster): boolean {
  const { size } = last
  const rise = (isRtl(last) || isRtl(next)) && last.object === next.object ? CURSIVE_RISE : SAME_LINE
  if (Math.abs(next.size - size) > 0.01 || Math.abs(next.baseline - last.baseline) >= rise * size)
    return false
  // Drawn from the right, the next letter may reach under the last one.
  const isBehind = (isRtl(last) || isRtl(next)) && last.x - next.x > TOUCHING * size
  return !isBehind && endOf(next) - last.x > TOUCHING * size && next.x - endOf(last) <= WORD_GAP * size
}

/** Low fills, and those of one line that begin and end just where letters do, are no cells. */
function marksWords({ x, y, w, h }: Box, letters: readonly Cluster[]): boolean {
  const inside = letters.filter(letter => {
    const [across, { baseline }] = [middleOf(letter), letter]
    return x < across && across < x + w && y < baseline && baseline < y + h
  })
  const isAt = (at: number, place: number, size: number) => Math.abs(at - place) < TOUCHING * size
  const isOneLine = inside.every(
    ({ baseline, size }) => Math.abs(baseline - inside[0]!.baseline) < 0.8 * size,
  )
  return (
    inside.some(({ size }) => h < MARKED * size) ||
    (isOneLine &&
      inside.some(letter => isAt(x, letter.x, letter.size)) &&
      inside.some(letter => isAt(x + w, endOf(letter), letter.size)))
  )
}

/** Whether a table's border stands between the two. */
function isRuled(left: Cluster | TextPiece, right: Cluster | TextPiece, rules: readonly Rule[]): boolean {
  const { baseline, size } = right
  const [from, to] = [endOf(left) - RULE_PLAY * size, right.x + RULE_PLAY * size]
  return (
    from < to &&
    rules.some(
      ({ x, top, bottom }) =>
        x > from && x < to && top < baseline - RULE_REACH * size && bottom > baseline - RULE_PLAY * size,
    )
  )
}

/** Of a word that is drawn from the right, which may climb. Where two letters stand over each other, the way so far tells. */
function goesOnLeft(last: Cluster, next: Cluster, isLeftward: boolean): boolean {
  const { size, x } = last
  if (!isRtl(last) || !isRtl(next) || last.object !== next.object || Math.abs(next.size - size) > 0.01)
    return false
  const isFurther = next.x < x - TOUCHING * size || (isLeftward && next.x < x + last.w / 2)
  return (
    isFurther &&
    x - endOf(next) <= WORD_GAP * size &&
    Math.abs(next.baseline - last.baseline) < CURSIVE_RISE * size
  )
}

function piecesOf(clusters: readonly Cluster[], rules: readonly Rule[]): TextPiece[] {
  const runs: Cluster[][] = []
  let [last, letter]: (Cluster | undefined)[] = []
  let isLeftward = false
  for (const cluster of clusters) {
    if (last && runs.at(-1)![0] === last && goesOnLeft(last, cluster, isLeftward)) {
      runs.at(-1)!.unshift(cluster)
      last = cluster
      letter = cluster
      isLeftward = true
      continue
    }
    // Some programs make columns of blanks.
    const gap = letter && !isBlank(cluster) ? cluster.x - endOf(letter) : 0
    const isColumn =
      gap > COLUMN_GAP * cluster.size || (gap > WORD_GAP * cluster.size && isRuled(letter!, cluster, rules))
    if (!last || isColumn || !goesOn(last, cluster)) {
      runs.push([])
      letter = undefined
    } else if (isRtl(last) && isRtl(cluster)) isLeftward = false
    runs.at(-1)!.push(cluster)
    last = cluster
    if (!isBlank(cluster)) letter = cluster
  }
  return runs.map((run, drawn) => {
    const own = run.every(isBlank) ? run : run.filter(cluster => !isBlank(cluster))
    const { x, size } = own[0]!
    const end = own.reduce((right, cluster) => Math.max(right, endOf(cluster)), x)
    return { clusters: run, x, w: end - x, size, baseline: baselineOf(run), drawn }
  })
}

/**
 * The text objects of which a row has a few words, set from end to end, each with the gap between them: there are single
 * blanks, all as wide. Those of a table's columns differ.
 */
function widenedObjects(row: readonly TextPiece[]): Map<number, number> {
  const objectOf = ({ clusters }: TextPiece) => clusters[0]!.object
  const words = row.filter(piece => !isEmpty(piece))
  const blanks = row.flatMap(piece => piece.clusters.filter(isBlank))
  const widened = new Map<number, number>()
  for (const object of new Set(words.map(objectOf))) {
    const pieces = words.filter(piece => objectOf(piece) === object)
    const between = pieces
      .slice(1)
      .map((next, i) => ({ from: endOf(pieces[i]!), to: next.x, size: next.size }))
    const gaps = between.map(({ from, to, size }) => (to - from) / size)
    const [least, most] = [Math.min(...gaps), Math.max(...gaps)]
    const hasOneBlank = ({ from, to }: { from: number; to: number }) =>
      blanks.filter(blank => from < middleOf(blank) && middleOf(blank) < to).length === 1
    if (gaps.length >= FEWEST_WIDENED && most - least < SPACING_PLAY && between.every(hasOneBlank))
      widened.set(object, (least + most) / 2)
  }
  return widened
}

const isAmount = ({ clusters }: TextPiece) => /^[^\p{L}]*\p{N}[^\p{L}]*$/u.test(drawnText({ clusters }))

/** What numbers a clause: 3.1. or (a). */
const isClauseNumber = (column: readonly TextPiece[] = []) =>
  column.length === 1 && /^\(?(?:\d+|\p{L}|[ivx]+)(?:\.\d+)*[.)]$/u.test(drawnText(column[0]!))

/**
 * Where a program draws its blanks, an empty gap between two text objects parts the cells of a table, and one behind its
 * number a clause. Elsewhere words are parted like that too, but hardly two amounts.
 */
function cutColumns(row: TextPiece[], rules: readonly Rule[], drawsBlanks: boolean): TextPiece[][] {
  const columns: TextPiece[][] = []
  const words = row.filter(piece => !isEmpty(piece))
  // The blanks around an erased line stay in the file, under the text that took its place. LibreOffice also draws the one
  // after a lam-alef of a line set from end to end over its letters.
  const isHidden = (blank: Cluster) =>
    words.some(word => word.x < middleOf(blank) && middleOf(blank) < endOf(word))
  row.sort((a, b) => a.x - b.x)
  const widened = widenedObjects(row)
  // Columns of running text are drawn one after the other, not row by row.
  const isDrawnApart = (a: TextPiece, b: TextPiece) => {
    const [from, to] = [Math.min(a.drawn, b.drawn), Math.max(a.drawn, b.drawn)]
    return row.filter(({ drawn }) => drawn > from && drawn < to).length < to - from - 1
  }
  let last: TextPiece | undefined
  for (const piece of row) {
    if (isEmpty(piece)) {
      const seen = piece.clusters.filter(blank => !isHidden(blank))
      if (seen.length) columns.at(-1)?.push({ ...piece, clusters: seen })
      continue
    }
    const gap = last ? (piece.x - endOf(last)) / Math.max(last.size, piece.size) : Infinity
    const [before, next] = [columns.at(-1)?.at(-1)?.clusters.at(-1), piece.clusters[0]!]
    const isCell =
      (drawsBlanks || (!!last && isAmount(last) && isAmount(piece))) &&
      before &&
      (before.object !== next.object || isDrawnApart(last!, piece) || isClauseNumber(columns.at(-1))) &&
      !isBlank(before) &&
      !isBlank(next)
    // An underlined word is an object of its own, behind a blank as wide as the others.
    const usual = widened.get(next.object) ?? widened.get(before?.object ?? -1) ?? Infinity
    const isOneLine =
      !!before && (before.object === next.object || isBlank(before)) && Math.abs(gap - usual) < SPACING_PLAY
    const isApart = gap > (isCell ? CELL_GAP : COLUMN_GAP) && !isOneLine
    if (!last || isApart || (gap > WORD_GAP && isRuled(last, piece, rules))) columns.push([])
    columns.at(-1)!.push(piece)
    if (!last || endOf(piece) > endOf(last)) last = piece
  }
  return columns
}

/**
 * A blank that the next letter is drawn over parts nothing. Arabic letters may reach across a real one, and what a scan
 * was read as is not as wide as the scanned words.
 */
function isOverwritten(clusters: readonly Cluster[], at: number): boolean {
  const [last, blank, next] = [clusters[at - 1], clusters[at]!, clusters[at + 1]]
  if (!isBlank(blank) || blank.isUnseen || !last || !next) return false
  if (isBlank(last) || isRtl(last) || isRtl(next)) return false
  return !isBlank(next) && next.x - endOf(last) < TOUCHING * blank.size
}

/** What stands between all letters of a line whose letters are set apart; 0 for any other. */
function letterSpacing(line: readonly Cluster[]): number {
  const gaps = line.flatMap((cluster, i) => {
    const last = line[i - 1]
    return last && !isBlank(last) && !isBlank(cluster) ? [(cluster.x - endOf(last)) / last.size] : []
  })
  const middle = gaps.toSorted((a, b) => a - b)[gaps.length >> 1] ?? 0
  const even = gaps.filter(gap => Math.abs(gap - middle) < SPACING_PLAY)
  return gaps.length >= MIN_SPACED && middle > SPACING_PLAY && even.length >= MOST * gaps.length ? middle : 0
}

function joined(pieces: readonly TextPiece[]): Cluster[] {
  const drawn = pieces.flatMap(piece => piece.clusters).filter((_cluster, i, all) => !isOverwritten(all, i))
  const blanks = drawn.flatMap((blank, i) => {
    const [last, next] = [drawn[i - 1], drawn[i + 1]]
    return isBlank(blank) ? { blank, gap: last && next ? next.x - endOf(last) : blank.w } : []
  })
  // Cairo writes the blanks of Arabic text in another font, and leaves some out. They may be wider than that font has them.
  const isLeftOut = (gap: number, { font, object }: Cluster) =>
    blanks.some(
      ({ blank, gap: usual }) =>
        blank.object === object &&
        blank.font !== font &&
        [blank.w, usual].some(w => Math.abs(w - gap) < BLANK_PLAY * blank.size),
    )
  const spacing = letterSpacing(drawn)
  const line: Cluster[] = []
  for (const cluster of drawn) {
    const last = line.at(-1)
    if (!last || isBlank(last)) {
      if (!isBlank(cluster)) line.push(cluster)
      else if (last && cluster.x > endOf(last) - BLANK_PLAY * cluster.size)
        line.splice(-1, 1, { ...last, w: endOf(cluster) - last.x, blanks: (last.blanks ?? 1) + 1 })
      continue
    }
    const gap = cluster.x - endOf(last)
    const isInWord = isRtl(last) && isRtl(cluster) && last.object === cluster.object
    const isKerned = isInWord && blanks.length > 0 && !isLeftOut(gap, last)
    if (
      !isBlank(cluster) &&
      gap > (spacing + (isKerned ? KERNED_GAP : WORD_GAP)) * Math.max(last.size, cluster.size)
    )
      line.push({ ...last, text: ' ', x: endOf(last), w: gap, glyphs: [], source: 'font' })
    line.push(cluster)
  }
  return line.length && isBlank(line.at(-1)!) ? line.slice(0, -1) : line
}

/** A sign from a font of symbols that stands alone at either end stays on the page, beside the line. */
function withoutBullets(line: Cluster[]): Cluster[] {
  const isBullet = (sign?: Cluster, blank?: Cluster, word?: Cluster) =>
    !!word && ['none', 'sign'].includes(sign!.source) && isBlank(blank!) && sign!.font !== word.font
  const from = isBullet(line[0], line[1], line[2]) ? 2 : 0
  return line.slice(from, isBullet(line.at(-1), line.at(-2), line.at(-3)) ? -2 : undefined)
}
