// The cells of a table in which words were changed, and rows that came or went. A new one is a copy of its neighbour.
import { matches } from '../../../../../../common/matches'
import { type Edit, edited, isSameRecord, keyOf, type XmlElement } from '../../../../office'
import { cellText, sharesOf } from '../../../insert/tables'
import { type CellLook, type SlideTable, textOf } from '../../../model'
import { child, children, first, flag, num } from '../read/nodes'
import { plainTextOf } from '../read/paragraphs'
import { type WordsPart, wordsEdits } from './words'

/** The lines of a paragraph stay in it. */
function linesAs(paragraphs: readonly string[], text: string): string[] | undefined {
  const lines = text.split('\n')
  const counts = paragraphs.map(paragraph => paragraph.split('\n').length)
  if (counts.every(count => count === 1)) return lines
  if (lines.length !== counts.reduce((sum, count) => sum + count, 0)) return undefined
  return counts.map(count => lines.splice(0, count).join('\n'))
}

interface Row {
  cells: readonly string[]
  looks: readonly CellLook[]
}

const rowsOf = ({ rows, looks = [] }: SlideTable): Row[] =>
  rows.map((cells, r) => ({ cells, looks: cells.map((_text, c) => looks[r]?.[c] ?? {}) }))

/** But for its words. */
const frameOf = ({ looks }: Row) => keyOf(looks.map(({ text: _text, ...look }) => look))

const isJoined = (cell: XmlElement) =>
  ['vMerge', 'hMerge'].some(name => flag(cell, name)) ||
  ['rowSpan', 'gridSpan'].some(name => (num(cell, name) ?? 1) > 1)
const isFree = (row: XmlElement) => !children(row, 'tc').some(isJoined)

/** For each row now, the one of the file that it was or takes after; undefined where one is like none beside it. */
function originsOf(before: readonly Row[], now: readonly Row[], file: readonly XmlElement[]) {
  const pairs = [...matches(before.map(keyOf), now.map(keyOf)), [before.length, now.length] as const]
  const origins: { row: number; isNew: boolean }[] = []
  let [a, b] = [0, 0]
  for (const [endA, endB] of pairs) {
    for (; b < endB; b++) {
      const isSame = a < endA && frameOf(before[a]) === frameOf(now[b])
      const beside = [a - 1, a].filter(i => file[i] && isFree(file[i]))
      const row = isSame ? a++ : beside.findLast(i => frameOf(before[i]) === frameOf(now[b]))
      if (row === undefined) return undefined
      origins.push({ row, isNew: !isSame })
    }
    if (endB < now.length) origins.push({ row: endA, isNew: false })
    ;[a, b] = [endA + 1, endB + 1]
  }
  return origins
}

export interface CellEdits {
  edits: Edit[]
  /** How much higher the table is for its rows. */
  growth: number
}

/** Undefined where anything but words and rows was changed. `by`: how much higher the table is now. */
export function cellEdits(
  object: XmlElement,
  was: SlideTable,
  is: SlideTable,
  by: number,
  part: WordsPart,
): CellEdits | undefined {
  const { source, spans } = part
  const file = children(first(object, 'tbl'), 'tr')
  const [before, now] = [was, is].map(rowsOf)
  const origins = file.length === before.length && originsOf(before, now, file)
  if (!origins || !now.length) return undefined
  const restOf = ({ rows: _rows, looks: _looks, heights: _heights, ...rest }: SlideTable) => rest
  const heights = was.heights && origins.map(({ row }) => was.heights![row])
  if (!isSameRecord(restOf(was), restOf(is))) return undefined
  const heightOf = (rows: readonly XmlElement[]) => rows.reduce((sum, row) => sum + (num(row, 'h') || 1), 0)
  const isResized = !isSameRecord(heights, is.heights)
  const shares = sharesOf(is.heights, now.length)
  const resized = (row: XmlElement, r: number): Edit[] => {
    const { start, from } = spans.get(row)!
    const height = `h="${Math.round(heightOf(file) * by * shares[r])}"`
    return isResized
      ? [{ start, end: from, xml: source.slice(start, from).replace(/\bh="[^"]*"/, height) }]
      : []
  }
  const kept = new Set(origins.flatMap(({ row, isNew }) => (isNew ? [] : row)))
  const gone = file.filter((_row, r) => !kept.has(r))
  if (!gone.every(isFree)) return undefined

  const edits: Edit[] = gone.map(row => ({ ...spans.get(row)!, xml: '' }))
  let at = spans.get(file[0])!.start
  for (const [r, { row, isNew }] of origins.entries()) {
    const cells = rowEdits(file[row], before[row], now[r], part)
    if (!cells) return undefined
    const changes = [...resized(file[row], r), ...cells]
    const { start, end } = spans.get(file[row])!
    if (isNew) {
      const own = children(file[row], 'extLst').map(each => ({ ...spans.get(each)!, xml: '' })) // its id
      const xml = edited(source.slice(0, end), [...changes, ...own]).slice(start)
      edits.push({ start: at, end: at, xml })
    } else {
      edits.push(...changes)
      at = end
    }
  }
  const growth = heightOf(origins.map(({ row }) => file[row])) / heightOf(file)
  return { edits, growth: isResized ? by : growth }
}

function rowEdits(row: XmlElement, before: Row, now: Row, part: WordsPart): Edit[] | undefined {
  if (before.cells.length !== now.cells.length) return undefined
  const cells = children(row, 'tc')
  const edits: Edit[] = []
  for (const [c, text] of now.cells.entries()) {
    const [{ text: wordsBefore }, { text: words }] = [before.looks[c], now.looks[c]]
    if (text === before.cells[c] && isSameRecord(wordsBefore, words)) continue
    const body = child(cells[c], 'txBody')
    if (!body) return undefined
    const paragraphs = children(body, 'p').map(each => plainTextOf({ ...body, children: [each] }))
    const lines = linesAs(paragraphs, text)
    if (!lines) return undefined
    const was = wordsBefore ?? textOf(paragraphs)
    const is = cellText({ text: words }, text) ?? textOf(lines)
    edits.push(...wordsEdits(body, { text: was }, { text: is, isCell: true }, part))
  }
  return edits
}
