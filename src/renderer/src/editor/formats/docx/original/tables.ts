// A table of the file in which cells, rows or their looks were changed: the others stay as they were.

import { pairing } from '../../../../../../common/pairing'
import { attribute, childrenNamed, elementsIn, isSameRecord, type XmlElement } from '../../../../office'
import { emptyLookText } from '../../../schema/emptyLook'
import type { NodeJson } from '../../../schema/json'
import { readBlockRevision } from '../../../schema/revisions'
import type { CellBorders } from '../../../schema/tables'
import { runsRtl, textOf } from '../../cssTerms'
import { lineAlone, tableGrid, withoutSpace } from '../../plain'
import { withFittedTables } from '../../tableLooks'
import { withElements } from '../elementOrder'
import { child, isOn, valueIn } from '../read/elements'
import type { Reading } from '../read/reading'
import type { Sources } from '../read/sources'
import { hasLook, TableStyle } from '../read/tableStyles'
import { groundOf, OWN_PADDING, wrapped } from '../read/tables'
import { FROM_LEFT, TABLE_ORDER, withSide } from '../tableSide'
import type { DocxWriteContext } from '../write/context'
import { blockRevisionXml } from '../write/revisions'
import { cellElements, rowElements, tableElements } from '../write/tables'
import { CELL_ORDER, ROW_ORDER, without } from './changedLooks'
import { newGrid, withGrid } from './columns'
import { type Comparison, Unpatchable } from './compare'
import { columnsOf, type LineRoom } from './lineRooms'
import { Places, type Replaced, rebuilt, withReplaced } from './replacedElements'

/** Who knows how to write what stands in cells. */
interface CellContents {
  holder: (cell: XmlElement, before: readonly NodeJson[], after: readonly NodeJson[]) => XmlElement
  /** New content, in the looks of what stands in another cell. */
  like: (model: readonly NodeJson[], content: readonly NodeJson[]) => XmlElement[]
}

const LINE = { s: 'solid', w: 0.5, c: '#000000' }
/** What the editor draws where a cell says nothing. */
const GRID: CellBorders = { top: LINE, bottom: LINE, left: LINE, right: LINE }
/** The usual settings spelled out, since the file's table may have a style that gives others. */
const USUAL: Record<string, string> = {
  shd: '<w:shd w:val="clear" w:color="auto" w:fill="auto"/>',
  textDirection: '<w:textDirection w:val="lrTb"/>',
  vAlign: '<w:vAlign w:val="top"/>',
}
const CELL_LOOKS =
  'colwidth backgroundColor borders borderless cellPad verticalAlign textDir cellHeight heightRule'.split(' ')
/** What can be set of a table while it stays itself. */
const PLACE = { fit: null, dir: null, tableAlign: null, tableIndent: null, cellPad: null }

export class TablePatch {
  constructor(
    private readonly sources: Sources,
    private readonly comparison: Comparison,
    private readonly contents: CellContents,
    private readonly reading: Reading,
    private readonly context: DocxWriteContext,
  ) {}

  /** `room` is that of the line which it has there. */
  changed(table: XmlElement, before: NodeJson, given: NodeJson, room: LineRoom): XmlElement {
    const { comparison } = this
    const fitted = given.attrs?.fit === 'contents' ? withFittedTables(given) : given
    const after = withHeightsOfFile(before, fitted)
    const [was, is] = [before, after].map(node => ({ ...node, attrs: { ...node.attrs, ...PLACE } }))
    if (comparison.shellOf(was) !== comparison.shellOf(is)) throw new Unpatchable('another table')
    const rtl = runsRtl(after)
    const settled = withSettings(this.withRows(table, before, after, room), before, given)
    return withSide(runsRtl(before) === rtl ? settled : this.withPlaceLooks(settled, after, rtl))
  }

  private withRows(table: XmlElement, before: NodeJson, after: NodeJson, room: LineRoom): XmlElement {
    const rtl = runsRtl(after)
    const grid = newGrid(table, before, after, room)
    const isRegridded = columnsOf(before).length !== columnsOf(after).length && grid !== null
    const rows = (node: NodeJson) =>
      (node.content ?? []).map(row => ({
        key: this.keyOf(row),
        form: isRegridded ? '' : String(row.content?.length),
        text: textOf(row),
      }))
    const [was, is] = [before.content ?? [], after.content ?? []]
    const [rowsBefore, rowsAfter] = [before, after].map(rows)
    const ends = this.styledEnds(table)
    const pairs = withStayingEnds(pairing(rowsBefore, rowsAfter), ends, was.length, is.length)
    const places = new Places()
    const [coveredBefore, coveredAfter] = [before, after].map(coveredColumns)
    let next = 0
    const addNext = (at: number) => {
      const isFree = (i: number) =>
        coveredBefore[i] === coveredAfter[next] &&
        ends.every(end => isAt(end, i, was.length) === isAt(end, next, is.length))
      places.add([this.added(was, at, is[next], rtl, isFree)])
    }
    was.forEach((row, i) => {
      const element = this.sources.holders.get(row)
      const at = pairs.get(i) ?? -1
      if (!element) throw new Unpatchable('a row from nowhere')
      if (at < 0) {
        places.pass([element], [])
        return
      }
      for (; next < at; next++) addNext(i)
      next = at + 1
      const isLike = rowsBefore[i].key === rowsAfter[at].key && !is[at].seen?.height
      const isSame = isLike && !(grid && holdsTable(row))
      const change = () => (isRegridded ? this.regridded : this.row).call(this, element, row, is[at], rtl)
      places.pass([element], isSame ? undefined : [change()])
    })
    for (; next < is.length; next++) addNext(was.length)
    const now = places.fill(table)
    if (coveredBefore.join('/') !== coveredAfter.join('/')) checkMerged(now, coveredAfter)
    // With a style from here, the table says which rows the document has it dress.
    const filled = after.attrs?.tableStyle ? now : withEnds(now, pairs, was.length, is.length)
    const isMoved = is.length !== was.length || pairs.size !== was.length
    const settled = isMoved ? this.withPlaceLooks(filled, after, rtl) : filled
    return grid ? withGrid(settled, grid) : settled
  }

  /** Of a row or a cell, but for the widths of its columns: the table's grid tells them. */
  private keyOf(node: NodeJson): string {
    const { type, attrs, content } = node
    const isRow = type === 'tableRow'
    const inner = isRow
      ? content?.map(cell => ({ ...cell, attrs: { ...cell.attrs, colwidth: null } }))
      : content
    return this.comparison.keyOf({
      ...node,
      attrs: isRow ? attrs : { ...attrs, colwidth: null },
      content: inner,
    })
  }

  /** The first and the last row, where the table's style gives their words a look of their own. */
  private styledEnds(table: XmlElement): End[] {
    const properties = child(table, 'tblPr')
    const looks = this.reading.styles
      .tableChain(valueIn(properties, 'tblStyle'))
      .flatMap(style => childrenNamed(style, 'tblStylePr'))
      .filter(look => child(look, 'rPr'))
      .map(look => attribute(look, 'type'))
    return ENDS_OF_TABLE.filter(name => looks.includes(name) && hasLook(properties, name))
  }

  /** What the table's style gives the places where rows stand now may not be what they show: those cells say it themselves. */
  private withPlaceLooks(table: XmlElement, now: NodeJson, rtl: boolean): XmlElement {
    const properties = child(table, 'tblPr')
    const rows = childrenNamed(table, 'tr')
    if (rows.length !== now.content?.length) return table
    const size = { rows: rows.length, columns: columnsOf(now).length }
    const style = new TableStyle(properties, size, this.reading)
    const isTurned = isOn(child(properties, 'bidiVisual'))
    const ofFile = new Set(this.sources.holders.values())
    const places = new Map<XmlElement, XmlElement>()
    rows.forEach((row, r) => {
      const cells = childrenNamed(row, 'tc').filter(cell => !isCovered(cell))
      const shown = now.content![r].content ?? []
      if (cells.length !== shown.length) return
      let column = 0
      cells.forEach((cell, i) => {
        const { attrs = {} } = shown[i]
        const [columns, height] = [attrs.colspan ?? 1, attrs.rowspan ?? 1]
        const look = style.cell({ row: r, rows: height, column, columns }, row)
        column += columns
        const before = child(cell, 'tcPr')
        // A colour that the place has by itself goes on taking turns in other programs.
        const free = before && !ofFile.has(cell) ? { ...cell, children: [without(before, 'shd')] } : cell
        const isFree = groundOf(free, look, isTurned).backgroundColor === (attrs.backgroundColor ?? undefined)
        const own = isFree ? free : cell
        const given = { ...shown[i], attrs: { ...attrs, ...groundOf(own, look, isTurned) } }
        const settled = cellProperties(own, given, shown[i], rtl)
        if (settled === before) return
        const content = elementsIn(cell).filter(one => one !== before)
        places.set(cell, { ...cell, children: [...(settled ? [settled] : []), ...content] })
      })
    })
    return places.size ? withReplaced(table, places) : table
  }

  /** A row with other columns: the cells that were there keep what they have. */
  private regridded(row: XmlElement, before: NodeJson, after: NodeJson, rtl: boolean): XmlElement {
    const cells = (node: NodeJson) =>
      (node.content ?? []).map(cell => ({
        key: this.keyOf(cell),
        form: '',
        text: textOf(cell),
      }))
    const [was, is] = [before.content ?? [], after.content ?? []]
    const pairs = pairing(cells(before), cells(after))
    const places = new Places()
    let next = 0
    const addUpTo = (end: number, model: NodeJson) => {
      for (; next < end; next++) places.add([this.cellLike(model, is[next], rtl)])
    }
    was.forEach((cell, i) => {
      const element = this.sources.holders.get(cell)
      const at = pairs.get(i) ?? -1
      if (!element) throw new Unpatchable('a cell from nowhere')
      if (at >= 0) addUpTo(at, cell)
      places.pass([element], at < 0 ? [] : [this.cell(element, cell, is[at], rtl)])
      if (at >= 0) next = at + 1
    })
    addUpTo(is.length, was.at(-1)!)
    return this.withProperties(places.fill(row), before, after)
  }

  private cellLike(model: NodeJson, cell: NodeJson, rtl: boolean): XmlElement {
    const element = this.sources.holders.get(model)!
    const properties = cellProperties(element, model, cell, rtl)
    const content = this.contents.like(model.content ?? [], settled(model, cell))
    return { ...element, children: [...(properties ? [properties] : []), ...content] }
  }

  private cell(element: XmlElement, before: NodeJson, after: NodeJson, rtl: boolean): XmlElement {
    const holder = this.contents.holder(element, before.content ?? [], settled(before, after))
    const properties = cellProperties(element, before, after, rtl)
    const content = elementsIn(holder).filter(({ local }) => local !== 'tcPr')
    return { ...holder, children: [...(properties ? [properties] : []), ...content] }
  }

  /** A new row, made like the nearest one with such cells. `isFree` tells which of them stand as it does in the style's eyes. */
  private added(
    rows: readonly NodeJson[],
    at: number,
    row: NodeJson,
    rtl: boolean,
    isFree: (i: number) => boolean,
  ): XmlElement {
    const { holders } = this.sources
    const shells = (node: NodeJson) => (node.content ?? []).map(cell => this.comparison.shellOf(cell)).join()
    const looks = (node: NodeJson) => (node.content ?? []).map(({ content }) => this.lookOf(content?.[0]))
    const own = looks(row)
    const farness = (node: NodeJson, i: number) =>
      Math.abs(i - at) +
      1000 * looks(node).filter((look, column) => look !== own[column]).length +
      (shells(node) === shells(row) ? 0 : 1_000_000)
    const [model] = rows
      .map((node, i) => ({ node, distance: farness(node, i), isFree: isFree(i) }))
      .filter(
        ({ node, isFree }) =>
          isFree && this.isLike(node, row) && node.content?.every(cell => holders.has(cell)),
      )
      .sort((a, b) => a.distance - b.distance)
      .map(({ node }) => node)
    if (!model) throw new Unpatchable('a new kind of row')
    const places: Replaced = new Map()
    model.content?.forEach((cell, i) => {
      const element = holders.get(cell)!
      const now = row.content![i]
      const properties = cellProperties(element, cell, now, rtl)
      const content = this.contents.like(cell.content ?? [], settled(cell, now))
      places.set(element, [
        { ...element, children: [...(properties ? [without(properties, 'vMerge')] : []), ...content] },
      ])
    })
    const element = rebuilt(holders.get(model)!, places)
    return { ...this.withProperties(element, model, row), attributes: {} }
  }

  /** Of a cell's first line and its letters. */
  private lookOf({ type, attrs = {}, content }: NodeJson = { type: '' }): string {
    const marks = content?.find(({ text }) => text !== undefined)?.marks
    const emptyLook = marks ? emptyLookText(marks) : attrs.emptyLook
    return this.comparison.shellOf({ type, attrs: { ...attrs, emptyLook, dir: null } })
  }

  private row(row: XmlElement, before: NodeJson, after: NodeJson, rtl: boolean): XmlElement {
    if (!this.isLike(before, after)) throw new Unpatchable('another row')
    const places: Replaced = new Map()
    before.content?.forEach((cell, i) => {
      const now = after.content![i]
      if (this.keyOf(cell) === this.keyOf(now) && !holdsTable(cell)) return
      const element = this.sources.holders.get(cell)
      if (!element) throw new Unpatchable('a cell from nowhere')
      places.set(element, [this.cell(element, cell, now, rtl)])
    })
    return this.withProperties(rebuilt(row, places), before, after)
  }

  /** Whether their cells stand in the same columns. */
  private isLike(one: NodeJson, other: NodeJson): boolean {
    const shapeOf = ({ content = [] }: NodeJson) =>
      content.map(cell => this.comparison.shellOf({ ...cell, attrs: withoutLooks(cell.attrs) })).join()
    return shapeOf(one) === shapeOf(other)
  }

  private withProperties(row: XmlElement, before: NodeJson, after: NodeJson): XmlElement {
    const [was, is] = [before, after].map(rowElements)
    const changes = Object.fromEntries(Object.entries(is).filter(([name, xml]) => xml !== was[name]))
    const [old, revision] = [before, after].map(({ attrs }) => readBlockRevision(attrs?.trackBlock))
    if (!isSameRecord(old, revision)) {
      Object.assign(changes, { ins: '', del: '' })
      if (revision) changes[revision.kind] = blockRevisionXml(this.context, after.attrs?.trackBlock)
    }
    if (!Object.keys(changes).length) return row
    const given = child(row, 'trPr')
    const empty: XmlElement = { name: 'w:trPr', local: 'trPr', attributes: {}, children: [] }
    const properties = withElements(given ?? empty, changes, ROW_ORDER)
    if (given) return { ...row, children: row.children.map(one => (one === given ? properties : one)) }
    const at = row.children.findIndex(one => typeof one !== 'string' && one.local !== 'tblPrEx')
    return { ...row, children: row.children.toSpliced(at, 0, properties) }
  }
}

/** Of each row, also those in a cell that begins above; '' where there are none. */
function uprightWords(table: NodeJson): string[] {
  const { rows } = tableGrid(table)
  const words = rows.map(() => '')
  for (const [r, cells] of rows.entries())
    for (const { cell, rows: height } of cells)
      if (cell?.attrs?.textDir)
        for (let i = r; i < r + height; i++) words[i] += `${cell.attrs.textDir} ${textOf(cell)}\n`
  return words
}

/** Rows are as high as they are seen for new upright words alone: those of the file have their heights there. */
function withHeightsOfFile(before: NodeJson, after: NodeJson): NodeJson {
  if (!after.content?.some(({ seen }) => seen?.height)) return after
  const [were, words] = [before, after].map(uprightWords)
  const content = after.content.map((row, i) =>
    row.seen?.height && were.includes(words[i]) ? { ...row, seen: undefined } : row,
  )
  return { ...after, content }
}

/** What stands alone in its cell has no space around it here if it says nothing. In the file it may get that of a style. */
function settled({ content: before = [] }: NodeJson, { content = [] }: NodeJson): readonly NodeJson[] {
  const was = before[0]?.type === content[0]?.type ? lineAlone(before)?.line : undefined
  return withoutSpace(content, name => !was || Boolean(was.attrs?.[name]))
}

/** Of each row, the columns of cells that begin above it. */
const coveredColumns = (table: NodeJson): string[] =>
  tableGrid(table).rows.map(row => row.flatMap(({ covered, column }) => (covered ? column : [])).join())

/** A cell over several rows is as high as the file has parts of it, and those go and come with their rows. */
function checkMerged(table: XmlElement, wanted: readonly string[]): void {
  const found = wrapped(table, 'tr').map(row => {
    let column = Number(valueIn(child(row, 'trPr'), 'gridBefore')) || 0
    return wrapped(row, 'tc').flatMap(cell => {
      const first = column
      column += Number(valueIn(child(cell, 'tcPr'), 'gridSpan')) || 1
      return isCovered(cell) ? Array.from({ length: column - first }, (_, i) => first + i) : []
    })
  })
  if (found.map(columns => columns.join()).join('/') !== wanted.join('/'))
    throw new Unpatchable('other merged cells')
}

const ENDS_OF_TABLE = ['firstRow', 'lastRow'] as const
type End = (typeof ENDS_OF_TABLE)[number]

const isAt = (end: End, i: number, count: number) => i === (end === 'firstRow' ? 0 : count - 1)

/**
 * The words of such a row get their look where it stands. So another row in its place takes over its elements, and the row
 * itself is made anew, with words that say how they look.
 */
function withStayingEnds(
  pairs: ReadonlyMap<number, number>,
  ends: readonly End[],
  was: number,
  is: number,
): Map<number, number> {
  const settled = new Map(pairs)
  for (const end of ends) {
    const [from, to] = end === 'firstRow' ? [0, 0] : [was - 1, is - 1]
    if (pairs.has(from)) settled.set(from, to)
  }
  return settled
}

/** The usual settings spelled out, as for cells. */
const USUAL_PLACE: Record<string, string> = {
  bidiVisual: FROM_LEFT,
  tblCellMar: tableElements({ cellPad: OWN_PADDING }, false).tblCellMar,
}

/** At another place, with its first column at the other side, or with other distances in its cells. */
function withSettings(table: XmlElement, before: NodeJson, after: NodeJson): XmlElement {
  const [was, is] = [before, after].map(node =>
    Object.entries(tableElements(node.attrs ?? {}, runsRtl(node))),
  )
  const changes = Object.fromEntries(is.filter(([, xml], i) => xml !== was[i][1]))
  if (!Object.keys(changes).length) return table
  const given = child(table, 'tblPr')
  if (!given) throw new Unpatchable('a table without properties')
  const elements = Object.fromEntries(
    Object.keys(changes).map(name => [name, changes[name] || (USUAL_PLACE[name] ?? '')]),
  )
  // One that stood beside the text would stay there.
  const isMoved = ['tableAlign', 'tableIndent'].some(name => before.attrs?.[name] !== after.attrs?.[name])
  const free = isMoved ? without(given, 'tblpPr', 'tblOverlap') : given
  const settled = withReplaced(table, new Map([[given, withElements(free, elements, TABLE_ORDER)]]))
  return 'tblCellMar' in changes ? withDistances(settled, after) : settled
}

/** Programs write the distances of most cells on these or on their table: from now on the table's hold. */
function withDistances(table: XmlElement, { content: rows = [] }: NodeJson): XmlElement {
  const places = new Map<XmlElement, XmlElement>()
  wrapped(table, 'tr').forEach((row, r) => {
    const cells = wrapped(row, 'tc').filter(cell => !isCovered(cell))
    cells.forEach((cell, i) => {
      const properties = child(cell, 'tcPr')
      const { tcMar } = cellElements({ cellPad: rows[r]?.content?.[i]?.attrs?.cellPad }, null, false)
      if (properties) places.set(properties, withElements(properties, { tcMar }, CELL_ORDER))
    })
  })
  return withReplaced(table, places)
}

/** It goes on from the one above. */
function isCovered(cell: XmlElement): boolean {
  const merged = child(child(cell, 'tcPr'), 'vMerge')
  return merged !== undefined && attribute(merged, 'val') !== 'restart'
}

/** The bits of the first and the last row in the old form of the look. */
const ENDS = { firstRow: 0x20, lastRow: 0x40 }

/** Where such a row was deleted, the next one is not to get the look that a table's style has for it. */
function withEnds(
  table: XmlElement,
  pairs: ReadonlyMap<number, number>,
  was: number,
  is: number,
): XmlElement {
  const look = child(child(table, 'tblPr'), 'tblLook')
  const staying = new Set(pairs.values())
  const gone: ('firstRow' | 'lastRow' | false)[] = [
    !pairs.has(0) && staying.has(0) && 'firstRow',
    !pairs.has(was - 1) && staying.has(is - 1) && 'lastRow',
  ]
  if (!look || !gone.some(Boolean)) return table
  const attributes = { ...look.attributes }
  for (const name of gone) {
    if (!name) continue
    if (attributes[`w:${name}`]) attributes[`w:${name}`] = '0'
    const bits = Number.parseInt(attributes['w:val'], 16) & ~ENDS[name]
    if (attributes['w:val']) attributes['w:val'] = bits.toString(16).toUpperCase().padStart(4, '0')
  }
  return withReplaced(table, new Map([[look, { ...look, attributes }]]))
}

/** Its own room may be another one. */
const holdsTable = ({ content = [] }: NodeJson): boolean =>
  content.some(node => node.type === 'table' || holdsTable(node))

const withoutLooks = (attrs: Record<string, any> = {}) =>
  Object.fromEntries(Object.entries(attrs).filter(([name]) => ![...CELL_LOOKS, 'rowspan'].includes(name)))

function cellProperties(cell: XmlElement, before: NodeJson, after: NodeJson, rtl: boolean) {
  const given = child(cell, 'tcPr')
  const [was, is] = [before, after].map(({ attrs = {} }) =>
    cellElements({ ...attrs, borders: { ...GRID, ...attrs.borders } }, null, rtl),
  )
  const [from, to] = [before, after].map(({ attrs }) => Number(attrs?.colspan ?? 1))
  const span: Record<string, string> =
    from === to ? {} : { gridSpan: to > 1 ? `<w:gridSpan w:val="${to}"/>` : '' }
  const names = Object.keys(is).filter(name => was[name] !== is[name])
  if (!names.length && from === to) return given
  const empty: XmlElement = { name: 'w:tcPr', local: 'tcPr', attributes: {}, children: [] }
  const changes = { ...span, ...Object.fromEntries(names.map(name => [name, is[name] || USUAL[name]])) }
  return withElements(given ?? empty, changes, CELL_ORDER)
}
