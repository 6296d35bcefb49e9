// Numbers and categories of a chart that were changed: in what it draws, and in the workbook from which others edit it.
import type { ChartSpec } from '../../../../drawing'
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
import { all, attr, child, first, type Node, num, prefixed } from '../read/nodes'
import type { PartsOfSlide } from './diagram'
import { Unpatchable } from './unpatchable'

const MOST_UNPACKED = 2 ** 27 // of a chart's workbook

interface CellChange {
  sheet: string
  cell: string
  value: string | number
}

/** The place of one of the values that a reference names. */
function cellAt(reference: string, index: number): Omit<CellChange, 'value'> | undefined {
  const parts = /^'?(.+?)'?!\$([A-Z]{1,3})\$(\d+)(?::\$([A-Z]{1,3})\$(\d+))?$/.exec(reference.trim())
  if (!parts) return undefined
  const [, sheet, column, row, lastColumn = column] = parts
  if (lastColumn === column) return { sheet, cell: column + (Number(row) + index) }
  let number = [...column].reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0) + index
  let letters = ''
  for (; number > 0; number = Math.floor((number - 1) / 26))
    letters = String.fromCharCode(65 + ((number - 1) % 26)) + letters
  return { sheet, cell: letters + row }
}

function cellXml({ attributes }: XmlElement, value: string | number): string {
  const head = `<c r="${attributes.r}"${attributes.s ? ` s="${attributes.s}"` : ''}`
  if (typeof value === 'number') return `${head}><v>${value}</v></c>`
  return `${head} t="inlineStr"><is><t xml:space="preserve">${escapeXml(value)}</t></is></c>`
}

function withCells(bytes: Uint8Array, changes: readonly CellChange[]): Uint8Array {
  const book: Archive = openArchive(bytes, MOST_UNPACKED)
  const main = 'xl/workbook.xml'
  const related = readRelationships(book, main)
  const sheets = all(parseXml(book.text(main) ?? '<none/>'), 'sheet')
  const parts = new Map<string, string>()
  for (const { sheet, cell, value } of changes) {
    const entry = sheets.find(one => attr(one, 'name') === sheet)
    const part = related.get(prefixed(entry, 'id') ?? '')?.target ?? ''
    const xml = parts.get(part) ?? book.text(part)
    const root = xml ? parseXml(xml) : undefined
    const node = all(root, 'c').find(one => attr(one, 'r') === cell)
    if (!xml || !root || !node) throw new Unpatchable('cells of a chart')
    const { start, end } = spansOf(xml, root).get(node)!
    parts.set(part, xml.slice(0, start) + cellXml(node, value) + xml.slice(end))
  }
  return writeArchive(book.names.map(name => ({ name, content: parts.get(name) ?? book.bytes(name)! })))
}

export function changeChart(object: XmlElement, parts: PartsOfSlide, before: string, now: string): void {
  const [was, is]: ChartSpec[] = [JSON.parse(before), JSON.parse(now)]
  const shape = ({ series, categories, ...rest }: ChartSpec) => [
    rest,
    categories.length,
    series.map(({ name, values }) => [name, values.length]),
  ]
  if (!isSameRecord(shape(was), shape(is))) throw new Unpatchable('another chart')
  const link = child(object, 'graphic', 'graphicData', 'chart')
  const part = parts.related.get(prefixed(link, 'id') ?? '')?.target ?? ''
  const xml = parts.textOf(part)
  if (!xml) throw new Unpatchable('no chart')
  const root = parseXml(xml)
  const spans = spansOf(xml, root)
  const workbook = [...parts.relatedTo(part).values()].find(
    ({ kind, external }) => kind === 'package' && !external,
  )
  const bytes = workbook && parts.bytesOf(workbook.target)
  const edits: Edit[] = []
  const cells = new Map<string, CellChange>()
  const change = (source: Node, index: number, value: string | number) => {
    const point = all(source, 'pt').find(one => num(one, 'idx') === index)
    const shown = child(point, 'v')
    if (!shown || first(source, 'lvl')) throw new Unpatchable('points of a chart')
    const { from, to } = spans.get(shown)!
    edits.push({ start: from, end: to, xml: escapeXml(String(value)) })
    // Without a workbook it names no cells, whatever stands there.
    const reference = bytes && first(source, 'f')
    const place = reference && cellAt(textIn(reference), index)
    if (reference && !place) throw new Unpatchable('a reference of a chart')
    if (place) cells.set(`${place.sheet}!${place.cell}`, { ...place, value })
  }
  const series = all(root, 'ser')
  for (const [s, { values }] of is.series.entries())
    for (const [i, value] of values.entries())
      if (value !== was.series[s].values[i]) {
        if (value === null) throw new Unpatchable('a value of a chart that is gone')
        change(child(series[s], 'val') ?? child(series[s], 'yVal'), i, value)
      }
  for (const [i, name] of is.categories.entries()) {
    if (name === was.categories[i]) continue
    for (const one of series) {
      const categories = child(one, 'cat')
      if (!first(categories, 'strCache')) throw new Unpatchable('categories of a chart')
      change(categories, i, name)
    }
  }
  if (workbook && bytes) parts.change(workbook.target, withCells(bytes, [...cells.values()]))
  parts.change(part, edited(xml, edits))
}
