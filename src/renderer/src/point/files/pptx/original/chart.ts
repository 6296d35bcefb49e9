// Numbers, categories and names of a chart that were changed, came or went: in what it draws, and in the workbook from
// which others edit it.
import type { ChartSpec } from '../../../../drawing'
import { heldBounds } from '../../../../drawing/charts'
import {
  type Archive,
  type Edit,
  edited,
  escapeXml,
  isSameRecord,
  openArchive,
  parseXml,
  readRelationships,
  spansOf,
  textIn,
  writeArchive,
  type XmlElement,
} from '../../../../office'
import { all, attr, child, children, first, type Node, num, prefixed } from '../read/nodes'
import { solidFill } from '../write/paint'
import { type ShapeLook, withShapeLook } from './changedLooks'
import type { PartsOfSlide } from './diagram'
import { Unpatchable } from './unpatchable'

const MOST_UNPACKED = 2 ** 27 // of a chart's workbook

type Value = string | number | null

interface CellChange {
  sheet: string
  cell: string
  value: Value
  /** It was none of the chart's: it must be free. */
  isNew: boolean
  /** Of a heading: what it was. */
  was?: Value
}

const REFERENCE = /^'?(.+?)'?!\$([A-Z]{1,3})\$(\d+)(?::\$([A-Z]{1,3})\$(\d+))?$/

function columnAfter(column: string, by: number): string {
  let number = [...column].reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0) + by
  let letters = ''
  for (; number > 0; number = Math.floor((number - 1) / 26))
    letters = String.fromCharCode(65 + ((number - 1) % 26)) + letters
  return letters
}

/** The place of one of the values that a reference names. */
function cellAt(reference: string, index: number): Pick<CellChange, 'sheet' | 'cell'> | undefined {
  const parts = REFERENCE.exec(reference.trim())
  if (!parts) return undefined
  const [, sheet, column, row, lastColumn = column] = parts
  if (lastColumn === column) return { sheet, cell: column + (Number(row) + index) }
  return { sheet, cell: columnAfter(column, index) + row }
}

/** Of as many values as there are now. */
function resized(reference: string, count: number): string {
  const [, column, row] = /^([A-Z]+)(\d+)$/.exec(cellAt(reference, count - 1)!.cell)!
  return reference.trim().replace(/(\$[A-Z]+\$\d+)(:.*)?$/, `$1:$$${column}$$${row}`)
}

function cellXml(cell: string, style: string | undefined, value: Value): string {
  const head = `<c r="${cell}"${style ? ` s="${style}"` : ''}`
  if (value === null) return `${head}/>`
  if (typeof value === 'number') return `${head}><v>${value}</v></c>`
  return `${head} t="inlineStr"><is><t xml:space="preserve">${escapeXml(value)}</t></is></c>`
}

const columnOf = (cell = '') => /^[A-Z]*/.exec(cell)![0].padStart(3)
const rowOf = (cell: string) => Number(/\d+$/.exec(cell)![0])

/** The cell with its value, in its row, which may be new as well. */
function cellEdit(xml: string, { cell, value, isNew }: CellChange): Edit {
  const root = parseXml(xml)
  const spans = spansOf(xml, root)
  const named = (name: string) => all(root, 'c').find(one => attr(one, 'r') === name)
  const node = named(cell)
  if (isNew && (child(node, 'v') ?? child(node, 'is'))) throw new Unpatchable('other cells in the way')
  if (node) return { ...spans.get(node)!, xml: cellXml(cell, attr(node, 's'), value) }
  if (!isNew) throw new Unpatchable('cells of a chart')
  const number = rowOf(cell)
  const added = cellXml(cell, attr(named(cell.replace(/\d+$/, String(number - 1))), 's'), value)
  const rows = all(root, 'row')
  const row = rows.find(one => num(one, 'r') === number)
  const before = row
    ? children(row, 'c').findLast(one => columnOf(attr(one, 'r')) < columnOf(cell))
    : rows.findLast(one => (num(one, 'r') ?? 0) < number)
  const place = before ? spans.get(before)!.end : row && spans.get(row)!.from
  if (place === undefined) throw new Unpatchable('no row above')
  return { start: place, end: place, xml: row ? added : `<row r="${number}">${added}</row>` }
}

/** A table of a workbook repeats the words of its headings, and has each of them once. */
function withHeading(xml: string, was: string, is: string): string {
  const root = parseXml(xml)
  const columns = all(root, 'tableColumn')
  const named = columns.find(one => attr(one, 'name') === was)
  if (!named) return xml
  if (!is || columns.some(one => attr(one, 'name')?.toLowerCase() === is.toLowerCase() && one !== named))
    throw new Unpatchable('headings of a table')
  const { start, from } = spansOf(xml, root).get(named)!
  const head = xml.slice(start, from).replace(/(\sname=)"[^"]*"/, (_all, name) => `${name}"${escapeXml(is)}"`)
  return edited(xml, [{ start, end: from, xml: head }])
}

function withCells(bytes: Uint8Array, changes: readonly CellChange[]): Uint8Array {
  const book: Archive = openArchive(bytes, MOST_UNPACKED)
  const main = 'xl/workbook.xml'
  const related = readRelationships(book, main)
  const sheets = all(parseXml(book.text(main) ?? '<none/>'), 'sheet')
  const parts = new Map<string, string>()
  for (const change of changes) {
    const entry = sheets.find(one => attr(one, 'name') === change.sheet)
    const part = related.get(prefixed(entry, 'id') ?? '')?.target ?? ''
    const xml = parts.get(part) ?? book.text(part)
    if (!xml) throw new Unpatchable('no sheet of a chart')
    parts.set(part, edited(xml, [cellEdit(xml, change)]))
    if (change.was === undefined) continue
    for (const { kind, target } of readRelationships(book, part).values()) {
      const table = kind === 'table' && (parts.get(target) ?? book.text(target))
      if (table) parts.set(target, withHeading(table, String(change.was), String(change.value)))
    }
  }
  return writeArchive(book.names.map(name => ({ name, content: parts.get(name) ?? book.bytes(name)! })))
}

const CACHES = ['numCache', 'strCache', 'numLit', 'strLit']

/** What single points have, what tells the series from others, and its colours: those of the new one are automatic. */
const OWN = ['spPr', 'dPt', 'trendline', 'errBars', 'extLst']

/**
 * The chart with one more series, like its last one but without values, which come from the next column. `color` is its own
 * where another series has the automatic one.
 */
function withSeries(xml: string, color?: string): string {
  const root = parseXml(xml)
  const spans = spansOf(xml, root)
  const series = all(root, 'ser')
  const last = series.at(-1)
  const words = child(last, 'tx')
  const values = child(last, 'val')
  const range = REFERENCE.exec(textIn(first(values, 'f') ?? { ...last!, children: [] }).trim())
  if (!last || !first(words, 'f') || !range || (range[4] && range[4] !== range[2]))
    throw new Unpatchable('a series')
  const next = 1 + Math.max(...series.map(one => num(child(one, 'idx'), 'val') ?? 0))
  const { start, end } = spans.get(last)!
  const gone = [
    ...[last, child(last, 'marker')].flatMap(one =>
      children(one).filter(({ local }) => OWN.includes(local) && !(color && local === 'spPr')),
    ),
    ...[words, values].flatMap(one => all(one, 'pt')),
  ]
  const painted = color
    ? [child(last, 'spPr'), child(last, 'marker', 'spPr')]
        .flatMap(one => all(one, 'solidFill'))
        .map(one => ({ ...spans.get(one)!, xml: solidFill(color) }))
    : []
  const edits = [
    ...gone.map(one => ({ ...spans.get(one)!, xml: '' })),
    ...painted,
    ...['idx', 'order'].flatMap(name => {
      const one = child(last, name)
      return one ? { ...spans.get(one)!, xml: `<${one.name} val="${next}"/>` } : []
    }),
    ...[words, values].flatMap(one => {
      const reference = first(one, 'f')!
      const { from, to } = spans.get(reference)!
      const moved = textIn(reference).replace(
        /\$([A-Z]+)(?=\$)/g,
        (_all, column) => `$${columnAfter(column, 1)}`,
      )
      return { start: from, end: to, xml: escapeXml(moved) }
    }),
  ]
  const added = edited(xml.slice(0, end), edits).slice(start)
  return edited(xml, [{ start: end, end, xml: added }])
}

function partOf(object: XmlElement, parts: PartsOfSlide): { part: string; source: string } {
  const link = child(object, 'graphic', 'graphicData', 'chart')
  const part = parts.related.get(prefixed(link, 'id') ?? '')?.target ?? ''
  const source = parts.textOf(part)
  if (!source) throw new Unpatchable('no chart')
  return { part, source }
}

/** What lies around all of the chart gets another look. */
export function paintChart(object: XmlElement, parts: PartsOfSlide, look: ShapeLook): void {
  const { part, source } = partOf(object, parts)
  const root = parseXml(source)
  const spans = spansOf(source, root)
  const own = spans.get(child(root, 'spPr')!)
  const behind = spans.get(child(root, 'chart')!)
  if (!root.attributes['xmlns:a'] || !behind) throw new Unpatchable('another kind of chart')
  const { start, end } = own ?? { start: behind.end, end: behind.end }
  const prefix = root.name.slice(0, -root.local.length)
  const xml = withShapeLook(source.slice(start, end) || `<${prefix}spPr/>`, look)
  parts.change(part, edited(source, [{ start, end, xml }]))
}

/** `colorNames` are those of the theme. */
export function changeChart(
  object: XmlElement,
  parts: PartsOfSlide,
  before: string,
  now: string,
  colorNames: Readonly<Record<string, string>>,
): void {
  const [was, is]: ChartSpec[] = [JSON.parse(before), JSON.parse(now)]
  const shape = ({ series, categories: _categories, title: _title, look, ...rest }: ChartSpec) => [
    rest,
    // Those of what is new are automatic.
    look && { ...look, colors: look.colors.slice(0, was.look?.colors.length) },
    Array.from({ length: Math.max(was.series.length, is.series.length) }, (_, s) => {
      const { values: _values, name: _name, ...others } = series[s] ?? {}
      return others
    }),
  ]
  if (!isSameRecord(shape(was), shape(is))) throw new Unpatchable('another chart')
  const { part, source } = partOf(object, parts)
  if (!is.categories.length || !is.series.length) throw new Unpatchable('nothing left')
  const workbook = [...parts.relatedTo(part).values()].find(
    ({ kind, external }) => kind === 'package' && !external,
  )
  const bytes = workbook && parts.bytesOf(workbook.target)
  const withAdded = is.series.slice(was.series.length).reduce((xml, _series, i) => {
    const at = was.series.length + i
    const color = is.look?.colors[at]
    return withSeries(xml, color && colorNames[color] !== `accent${at + 1}` ? color : undefined)
  }, source)
  const patch = new ChartPatch(withAdded, !!bytes)
  patch.changeSeries(was.series, is.series)
  patch.changeCategories(was.categories, is.categories)
  patch.freeBounds(was, is)
  if (was.title !== is.title) patch.changeTitle(is.title)
  if (workbook && bytes) parts.change(workbook.target, withCells(bytes, [...patch.cells.values()]))
  parts.change(part, patch.xml)
}

/** Categories that are numbers, such as years, and are shown as they are. */
function numbersOf(categories: Node, shown: readonly Value[], values: readonly Value[]): Value[] {
  const points = all(first(categories, 'numCache'), 'v').map(textIn)
  const numbers = values.map(value => (String(value).trim() ? Number(value) : Number.NaN))
  if (!points.length || !isSameRecord(points, shown) || numbers.some(Number.isNaN))
    throw new Unpatchable('categories of a chart')
  return numbers
}

class ChartPatch {
  /** What changes in the workbook, by the places of its cells. */
  readonly cells = new Map<string, CellChange>()
  private readonly edits: Edit[] = []
  private readonly root: XmlElement
  private readonly spans: ReturnType<typeof spansOf>
  private readonly series: readonly XmlElement[]

  constructor(
    private readonly source: string,
    private readonly hasWorkbook: boolean,
  ) {
    this.root = parseXml(source)
    this.spans = spansOf(source, this.root)
    this.series = all(this.root, 'ser')
  }

  get xml(): string {
    return edited(this.source, this.edits)
  }

  changeSeries(was: ChartSpec['series'], is: ChartSpec['series']): void {
    for (const [s, one] of this.series.entries()) {
      const [before, now] = [was[s], is[s]]
      const values = child(one, 'val') ?? child(one, 'yVal')
      if (now) {
        this.change(child(one, 'tx'), before ? [before.name] : [], [now.name], true)
        this.change(values, before?.values ?? [], now.values)
      } else if (before) {
        // Its heading stays in the workbook, whose tables have no columns without one.
        const none = before.values.map(() => null)
        this.change(values, before.values, none)
        this.edits.push({ ...this.spans.get(one)!, xml: '' })
      }
    }
  }

  changeCategories(was: readonly Value[], is: readonly Value[]): void {
    if (isSameRecord(was, is)) return
    for (const one of this.series) {
      const categories = child(one, 'cat')
      if (first(categories, 'strCache') ?? first(categories, 'lvl')) this.change(categories, was, is)
      else this.change(categories, numbersOf(categories, was, was), numbersOf(categories, was, is))
    }
  }

  /** Takes away a bound that a new value lies beyond: it would be cut off there. */
  freeBounds(...specs: [was: ChartSpec, is: ChartSpec]): void {
    const [held, left] = specs.map(({ type, series, look }) => (look ? heldBounds(type, series, look) : {}))
    const bounds = all(this.root, 'valAx').flatMap(axis => children(child(axis, 'scaling')))
    for (const [field, local] of [['axisMin', 'min'] as const, ['axisMax', 'max'] as const]) {
      if (held[field] === left[field]) continue
      const gone = bounds.filter(one => one.local === local && num(one, 'val') === held[field])
      this.edits.push(...gone.map(one => ({ ...this.spans.get(one)!, xml: '' })))
    }
  }

  changeTitle(title: string | undefined): void {
    const words = all(child(this.root, 'chart', 'title'), 't')
    if (!words.length || !title) throw new Unpatchable('the title of a chart')
    for (const [i, one] of words.entries()) this.write(one, i ? '' : title)
  }

  /** Writes a text into an element. */
  private write(element: XmlElement, text: string): void {
    const { from, to } = this.spans.get(element)!
    this.edits.push({ start: from, end: to, xml: escapeXml(text) })
  }

  /** The values that an element draws, and the cells that it names for them. */
  private change(source: Node, was: readonly Value[], is: readonly Value[], isHeading = false): void {
    if (isSameRecord(was, is)) return
    const levels = all(source, 'lvl')
    const cache = levels[0] ?? CACHES.map(name => first(source, name)).find(Boolean)
    if (!cache || levels.length > 1) throw new Unpatchable('points of a chart')
    // Without a workbook it names no cells, whatever stands there.
    const reference = this.hasWorkbook ? first(source, 'f') : undefined
    const count = first(source, 'ptCount')
    const isAsLong = was.length === is.length
    for (let i = 0; i < Math.max(was.length, is.length); i++) {
      const value = is[i] ?? null
      if (value === (was[i] ?? null)) continue
      if (isAsLong && i >= (num(count, 'val') ?? Number.POSITIVE_INFINITY))
        throw new Unpatchable('a shorter series')
      this.changePoint(cache, i, value)
      if (!reference) continue
      const place = cellAt(textIn(reference), i)
      if (!place) throw new Unpatchable('a reference of a chart')
      const heading = isHeading && { was: was[i] }
      const cell = { ...place, value, isNew: i >= was.length, ...heading }
      this.cells.set(`${place.sheet}!${place.cell}`, cell)
    }
    if (isAsLong) return
    if (count) this.edits.push({ ...this.spans.get(count)!, xml: `<${count.name} val="${is.length}"/>` })
    if (reference) this.write(reference, resized(textIn(reference), is.length))
  }

  private changePoint(cache: XmlElement, i: number, value: Value): void {
    const { edits, spans } = this
    const points = children(cache, 'pt')
    const point = points.find(one => num(one, 'idx') === i)
    const shown = child(point, 'v')
    if (shown && value !== null) {
      this.write(shown, String(value))
      return
    }
    if (point) edits.push({ ...spans.get(point)!, xml: '' })
    if (value === null) return
    const before = points.findLast(one => (num(one, 'idx') ?? 0) < i) ?? child(cache, 'ptCount')
    const place = before ? spans.get(before)!.end : spans.get(cache)!.from
    const prefix = cache.name.slice(0, -cache.local.length)
    const text = escapeXml(String(value))
    const xml = `<${prefix}pt idx="${i}"><${prefix}v>${text}</${prefix}v></${prefix}pt>`
    edits.push({ start: place, end: place, xml })
  }
}
