// The cells of a table in which words were changed, and rows and columns that came or went. A new one is a copy of its
// neighbour.
import { matches } from '../../../../../../common/matches'
import {
  type Edit,
  edited,
  isSameRecord,
  keyOf,
  parseXml,
  spansOf,
  type XmlElement,
} from '../../../../office'
import { cellText, coverOf, joinedCells, sharesOf } from '../../../insert/tables'
import { type CellLook, type SlideTable, textOf } from '../../../model'
import { child, children, first, flag, num } from '../read/nodes'
import { plainTextOf } from '../read/paragraphs'
import { withLook } from './changedLooks'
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

/** Under a joined cell nobody sees a look. */
function rowsOf({ rows, looks = [] }: SlideTable): Row[] {
  const joined = joinedCells(looks)
  const lookAt = (r: number, c: number) => (coverOf(joined, r, c) ? undefined : looks[r]?.[c])
  return rows.map((cells, r) => ({ cells, looks: cells.map((_text, c) => lookAt(r, c) ?? {}) }))
}

/** But for its words. */
const frameOf = ({ looks }: Row) => keyOf(looks.map(({ text: _text, ...look }) => look))

const isJoined = (cell: XmlElement) =>
  ['vMerge', 'hMerge'].some(name => flag(cell, name)) ||
  ['rowSpan', 'gridSpan'].some(name => (num(cell, name) ?? 1) > 1)
const isFree = (row: XmlElement) => !children(row, 'tc').some(isJoined)

interface Origin {
  from: number
  isNew: boolean
}

/** For each row now, the one that it was or takes after; undefined where one is like none beside it. */
function originsOf(
  before: readonly Row[],
  now: readonly Row[],
  mayRepeat: (row: number) => boolean,
): Origin[] | undefined {
  const pairs = [...matches(before.map(keyOf), now.map(keyOf)), [before.length, now.length] as const]
  const origins: Origin[] = []
  let [a, b] = [0, 0]
  for (const [endA, endB] of pairs) {
    for (; b < endB; b++) {
      const isSame = a < endA && frameOf(before[a]) === frameOf(now[b])
      const beside = [a - 1, a].filter(i => before[i] && mayRepeat(i))
      const from = isSame ? a++ : beside.findLast(i => frameOf(before[i]) === frameOf(now[b]))
      if (from === undefined) return undefined
      origins.push({ from, isNew: !isSame })
    }
    if (endB < now.length) origins.push({ from: endA, isNew: false })
    ;[a, b] = [endA + 1, endB + 1]
  }
  return origins
}

/** A column is known by its heading, and by how it looks there and at its end. */
const columnsIn = (rows: readonly Row[]): Row[] =>
  rows[0].cells.map((text, c) => ({
    cells: [text],
    looks: [rows[0], rows.at(-1)!].map(({ looks }) => looks[c]),
  }))

/** How many cells have the words that they had, if these are the columns. */
function wordsKept(before: readonly Row[], now: readonly Row[], columns: readonly Origin[]): number {
  const wordsIn = (rows: readonly Row[], column: number) =>
    rows.map(({ cells }) => cells[column]).filter(Boolean)
  return columns.reduce(
    (sum, { from, isNew }, c) => sum + (isNew ? 0 : matches(wordsIn(before, from), wordsIn(now, c)).length),
    0,
  )
}

/**
 * Where there are as many as before, they are the same ones, whatever their headings say by now: unless by their headings more words are
 * where they were, as when one was deleted and another added.
 */
function columnOrigins(before: readonly Row[], now: readonly Row[], isPlain: boolean): Origin[] | undefined {
  const known = isPlain ? originsOf(columnsIn(before), columnsIn(now), () => true) : undefined
  if (before[0].cells.length !== now[0].cells.length) return known
  const same = now[0].cells.map((_text, from) => ({ from, isNew: false }))
  return known && wordsKept(before, now, known) > wordsKept(before, now, same) ? known : same
}

/** With the columns that `origins` names, where new ones have no words. */
const inColumns = (rows: readonly Row[], origins: readonly Origin[], isNow: boolean): Row[] =>
  rows.map(({ cells, looks }) => {
    const places = origins.map(({ from, isNew }, c) => ({ at: isNow ? c : from, isNew }))
    return {
      cells: places.map(({ at, isNew }) => (isNew ? '' : cells[at])),
      looks: places.map(({ at, isNew }) => (isNew ? { ...looks[at], text: undefined } : looks[at])),
    }
  })

export interface CellEdits {
  edits: Edit[]
  /** How much higher the table is for its rows. */
  growth: number
}

/** Undefined where anything but words, rows and columns was changed. `grown`: how much wider and higher the table is now. */
export function cellEdits(
  object: XmlElement,
  was: SlideTable,
  is: SlideTable,
  grown: { across: number; down: number },
  part: WordsPart,
): CellEdits | undefined {
  const { source, spans } = part
  const file = children(first(object, 'tbl'), 'tr')
  const [before, now] = [was, is].map(rowsOf)
  if (!now[0]?.cells.length || !before[0]?.cells.length || file.length !== before.length) return undefined
  const grid = children(first(object, 'tblGrid'), 'gridCol')
  const isPlain = file.every(isFree) && grid.length === before[0].cells.length && grown.across === 1
  const columns = columnOrigins(before, now, isPlain)
  if (!columns) return undefined
  const hasOtherColumns = columns.length !== before[0].cells.length || columns.some(({ isNew }) => isNew)
  const origins = originsOf(
    inColumns(before, columns, false),
    inColumns(now, columns, true),
    row => !!file[row] && isFree(file[row]),
  )
  if (!origins) return undefined
  const restOf = ({ rows: _rows, looks: _looks, heights: _heights, widths, ...rest }: SlideTable) => ({
    ...rest,
    widths: hasOtherColumns ? undefined : widths,
  })
  const heights = was.heights && origins.map(({ from }) => was.heights![from])
  if (!isSameRecord(restOf(was), restOf(is))) return undefined
  const heightOf = (rows: readonly XmlElement[]) => rows.reduce((sum, row) => sum + (num(row, 'h') || 1), 0)
  const isResized = !isSameRecord(heights, is.heights)
  const shares = sharesOf(is.heights, now.length)
  const resized = (row: XmlElement, r: number): Edit[] => {
    const { start, from } = spans.get(row)!
    const height = `h="${Math.round(heightOf(file) * grown.down * shares[r])}"`
    return isResized
      ? [{ start, end: from, xml: source.slice(start, from).replace(/\bh="[^"]*"/, height) }]
      : []
  }
  const kept = new Set(origins.flatMap(({ from, isNew }) => (isNew ? [] : from)))
  const gone = file.filter((_row, r) => !kept.has(r))
  if (!gone.every(isFree)) return undefined

  const edits: Edit[] = gone.map(row => ({ ...spans.get(row)!, xml: '' }))
  if (hasOtherColumns) edits.push(...gridEdits(grid, columns, is, part))
  let at = spans.get(file[0])!.start
  for (const [r, { from: row, isNew }] of origins.entries()) {
    const cells = rowEdits(file[row], before[row], now[r], columns, part)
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
  const growth = heightOf(origins.map(({ from }) => file[from])) / heightOf(file)
  return { edits, growth: isResized ? grown.down : growth }
}

/** The nodes of the columns, each changed by `change` or gone; undefined where one of them cannot be. */
function columnEdits(
  nodes: readonly XmlElement[],
  columns: readonly Origin[],
  { source, spans }: WordsPart,
  change: (node: XmlElement, column: number) => Edit[] | undefined,
): Edit[] | undefined {
  const kept = new Set(columns.flatMap(({ from, isNew }) => (isNew ? [] : from)))
  const edits: Edit[] = nodes.flatMap((node, c) => (kept.has(c) ? [] : { ...spans.get(node)!, xml: '' }))
  let at = spans.get(nodes[0])!.start
  for (const [c, { from, isNew }] of columns.entries()) {
    const changes = change(nodes[from], c)
    if (!changes) return undefined
    const { start, end } = spans.get(nodes[from])!
    if (isNew) {
      const own = children(nodes[from], 'extLst').map(each => ({ ...spans.get(each)!, xml: '' })) // its id
      edits.push({ start: at, end: at, xml: edited(source.slice(0, end), [...changes, ...own]).slice(start) })
    } else {
      edits.push(...changes)
      at = end
    }
  }
  return edits
}

function gridEdits(
  grid: readonly XmlElement[],
  columns: readonly Origin[],
  table: SlideTable,
  part: WordsPart,
): Edit[] {
  const whole = grid.reduce((sum, node) => sum + (num(node, 'w') ?? 0), 0)
  const shares = sharesOf(table.widths, columns.length)
  const resized = (node: XmlElement, c: number): Edit[] => {
    const { start, from } = part.spans.get(node)!
    const width = `w="${Math.round(whole * shares[c])}"`
    return [{ start, end: from, xml: part.source.slice(start, from).replace(/\bw="[^"]*"/, width) }]
  }
  return columnEdits(grid, columns, part, resized)!
}

function rowEdits(
  row: XmlElement,
  before: Row,
  now: Row,
  columns: readonly Origin[],
  part: WordsPart,
): Edit[] | undefined {
  const cells = children(row, 'tc')
  if (cells.length !== before.cells.length || now.cells.length !== columns.length) return undefined
  return columnEdits(cells, columns, part, (cell, c) => {
    const text = now.cells[c]
    const { from } = columns[c]
    const [{ text: wordsBefore }, { text: words }] = [before.looks[from], now.looks[c]]
    if (text === before.cells[from] && isSameRecord(wordsBefore, words)) return []
    const body = child(cell, 'txBody')
    if (!body) return undefined
    const paragraphs = children(body, 'p').map(each => plainTextOf({ ...body, children: [each] }))
    const lines = linesAs(paragraphs, text)
    if (!lines) return undefined
    const was = wordsBefore ?? textOf(paragraphs)
    const is = cellText({ text: words }, text) ?? textOf(lines)
    return wordsEdits(body, { text: was }, { text: is, isCell: true }, part)
  })
}

/** The sides on which its words stand change with the way that a table runs. */
export const withoutSides = ({ looks, ...table }: SlideTable): SlideTable => ({
  ...table,
  ...(looks && { looks: looks.map(row => row.map(({ align: _align, ...look }) => look)) }),
})

const SIDES = { left: 'l', center: 'ctr', right: 'r', justify: 'just' } as const

/** For a table that runs another way by now, with what else `edits` change in it. */
export function turnedTableEdit(
  object: XmlElement,
  { looks = [] }: SlideTable,
  rtl: boolean,
  edits: readonly Edit[],
  { source, spans }: WordsPart,
): Edit {
  const { start, end } = spans.get(first(object, 'tbl')!)!
  const xml = edited(source.slice(0, end), edits).slice(start)
  const table = parseXml(xml)
  const places = spansOf(xml, table)
  const withAttributes = (
    parent: XmlElement,
    name: string,
    attributes: Record<string, string | undefined>,
  ) => {
    const own = child(parent, name)
    const { from } = places.get(parent)!
    const at = own ? places.get(own)! : { start: from, end: from }
    const before = own ? xml.slice(at.start, at.end) : `<a:${name}/>`
    return { start: at.start, end: at.end, xml: withLook(before, { attributes }) }
  }
  const sides = children(table, 'tr').flatMap((row, r) =>
    children(row, 'tc').flatMap((cell, c) => {
      const algn = SIDES[looks[r]?.[c]?.align ?? (rtl ? 'right' : 'left')]
      const lines = children(child(cell, 'txBody'), 'p').filter(
        line => places.get(line)!.from < places.get(line)!.end,
      )
      return lines.map(line => withAttributes(line, 'pPr', { algn }))
    }),
  )
  // Said in either case: without it, a table of LibreOffice runs as its words do.
  const direction = withAttributes(table, 'tblPr', { rtl: rtl ? '1' : '0' })
  return { start, end, xml: edited(xml, [direction, ...sides]) }
}
