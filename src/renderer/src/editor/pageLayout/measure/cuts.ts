// Where blocks may be cut: between lines, rows and nested blocks, and through a row that is higher than a page.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'
import { FITTED } from '../model/fitted'
import {
  type CellCut,
  type Cut,
  type CutEdge,
  type CutHead,
  type CutInfo,
  type Ground,
  isList,
  type MeasuredNote,
  type NoteAt,
  type RowSplit,
  type SplitInfo,
} from '../model/flow'
import { classOfTable, MOST_TABLE_COLUMNS, ROW_LED, stylesOfRows } from '../model/rowsApart'
import { roomsBeside } from './beside'
import { type Copy, type HiddenPlace, placeBelow } from './copies'
import { edgeMargin, inOneColumn, ownHeight, px, rowTurnsOf, TURN, zoomOf } from './elements'
import { heightAbove, linesOf, positionBelow, type TextLine, underPicture } from './lines'
import { standUpright } from './upright'

/** A block on screen. It stays the same record while the block moves, so cuts count positions from its own. */
export interface Block {
  view: EditorView
  node: PmNode
  pos: number
  element: HTMLElement
  zoom: number
  contentH: number // height that a page gives to text
  hang: number // how far pictures beside its text reach below it, in page px
  /** Then `element` is its own. */
  copy?: Copy & { place: HiddenPlace }
  /** What to read from later, when pictures may have come to stand beside the block. */
  standing?: () => Block
}

const rootOf = ({ view, copy }: Block): HTMLElement => copy?.place.root ?? view.dom

/** The element of a node that stands `at` in the block. */
const shownAt = ({ view, pos, copy }: Block, at: number): Node | null =>
  copy ? (copy.elementAt.get(at) ?? null) : view.nodeDOM(pos + at)

/** What holds the lines of a text block that stands `at` in the block. */
function textElement(block: Block, node: PmNode, at: number): HTMLElement | null {
  const shown = shownAt(block, at)
  if (!(shown instanceof HTMLElement)) return null
  return (node.type.spec.code && shown.querySelector('code')) || shown
}

const WIDOW_LINES = 2
const MOST_PADDING = 30 // px: text further down in its cell does not stand at its top
const SHARED_LINE = 1 // px: between two rows of a table in columns

const leastLines = ({ attrs }: PmNode) => (attrs.noWidow ? 1 : WIDOW_LINES)

/** Heights of a nested element count from the top of its top-level block. */
function measurer({ element, zoom }: Block) {
  const { top } = element.getBoundingClientRect()
  const turnsAbove = rowTurnsOf(element)
  return (y: number) => (y - top - turnsAbove(y)) / zoom
}

function offsetOf(block: Block, element: Element): number {
  const { left } = element.getBoundingClientRect()
  return (left - rootOf(block).getBoundingClientRect().left) / block.zoom + insetOf(element)
}

function insetOf(element: Element): number {
  const { borderLeftWidth, paddingLeft } = getComputedStyle(element)
  return px(borderLeftWidth) + px(paddingLeft)
}

/** Of an element inside the block, wherever that or its items stood before in other columns. */
function placeOf(block: Block, element: Element): Pick<SplitInfo, 'offset' | 'inset'> {
  const offset = offsetOf(block, element)
  if (!isList(block.node) && block.node.type.name !== 'table') return { offset }
  const lefts = [element, block.element].map(each => each.getBoundingClientRect().left)
  let inset = (lefts[0] - lefts[1]) / block.zoom + insetOf(element)
  for (let at: Element | null = element; at && at !== block.element; at = at.parentElement)
    inset -= px(getComputedStyle(at).left)
  return { offset, inset }
}

/** What is drawn behind the text of a nested element would run on between the pages. */
function groundOf(block: Block, element: Element): Ground | undefined {
  for (let at: Element | null = element; at; at = at === block.element ? null : at.parentElement) {
    const { backgroundColor, borderLeftStyle, borderRightStyle } = getComputedStyle(at)
    const isClear = backgroundColor === 'rgba(0, 0, 0, 0)' || backgroundColor === 'transparent'
    if (!isClear || borderLeftStyle !== 'none' || borderRightStyle !== 'none')
      return reachOf(block, block.element)
  }
  return undefined
}

function reachOf(block: Block, element: Element): Ground {
  const { zoom } = block
  const { left, width } = element.getBoundingClientRect()
  // Borders of a table reach half their width over it.
  return { left: (left - rootOf(block).getBoundingClientRect().left) / zoom - 1, width: width / zoom + 2 }
}

const isJustified = (element: Element) => getComputedStyle(element).textAlign === 'justify'

function remembered(view: EditorView, find: () => number): () => number {
  let found: number | undefined
  return () => {
    if (found !== undefined) return found
    standUpright(view)
    found = find()
    return found
  }
}

/** A picture in the text as it is seen, and from where to where it takes room: turned ones have other edges there. */
function roomOf(picture: Element, zoom: number) {
  const { top, bottom } = picture.getBoundingClientRect()
  const { height, marginTop, marginBottom } = getComputedStyle(picture)
  const [middle, half] = [(top + bottom) / 2, px(height) / 2]
  return {
    top,
    bottom,
    above: middle - (half + px(marginTop)) * zoom,
    below: middle + (half + px(marginBottom)) * zoom,
  }
}

/**
 * Where a line above or below a picture ends or begins. One that stands alone between lines keeps its margins; one that
 * makes its line higher begins with it.
 */
function edgesAtPictures(element: Element, zoom: number, lineHeight: number) {
  const inLine = [...element.querySelectorAll('[data-node="image"]')].flatMap(picture => {
    const { height } = picture.getBoundingClientRect()
    return height > lineHeight && /^inline/.test(getComputedStyle(picture).display)
      ? roomOf(picture, zoom)
      : []
  })
  const alone = [...element.querySelectorAll('.img-wrap-block')].map(picture => roomOf(picture, zoom))
  const under = inLine.length ? underPicture(element) * zoom : 0
  return (upper: TextLine, lower: TextLine): number | undefined => {
    const isAbove = ({ bottom }: { bottom: number }) => Math.abs(bottom - upper.bottom) < 1
    const last = inLine.find(isAbove)
    return (
      alone.find(isAbove)?.below ??
      [...alone, ...inLine].find(({ top }) => Math.abs(top - lower.top) < 1)?.above ??
      (last && last.below + under)
    )
  }
}

/** Cuts between the lines of a text block that stands `at` in the block, and between those beside its pictures. */
function lineCuts(
  block: Block,
  node: PmNode,
  at: number,
  element: Element,
): { cuts: Cut[]; beside: Cut[]; lines: TextLine[] } {
  const lines = linesOf(element)
  const heightOf = measurer(block)
  const { view, copy } = block
  const { top } = element.getBoundingClientRect()
  const pictures = roomsBeside(element, block.zoom)
  const lineHeight = px(getComputedStyle(element).lineHeight) * block.zoom
  const letters = Math.min(...lines.map(line => line.bottom - line.top)) // a picture makes its line higher
  const atPicture = edgesAtPictures(element, block.zoom, lineHeight)
  const beside: Cut[] = []
  const cuts = lines.slice(1).flatMap((_line, i): Cut[] => {
    const pictureEdge = atPicture(lines[i], lines[i + 1])
    const edge = pictureEdge ?? heightAbove(lines, i + 1)
    // A picture in the line above begins under that line when it finds no room in it.
    const around = pictures.filter(({ ownTop, bottom }) => ownTop < edge + 1 && bottom > edge + 1)
    const height = heightOf(edge)
    const underTop = (edge - top) / block.zoom
    const pos = remembered(view, () => {
      const source = copy ? block : (block.standing?.() ?? block)
      // The editor may have given the element to another block since.
      const shown = textElement(source, node, at)
      if (!shown) return -1
      if (source.copy) {
        const { copy } = source
        const inside = copy.place.whileShown(() => {
          const edge = shown.getBoundingClientRect().top + underTop * zoomOf(view)
          return placeBelow({ ...copy, element: shown }, node, at, edge, around.length > 0)
        })
        return inside < 0 ? -1 : at + inside
      }
      const inside = inOneColumn(shown, () => positionBelow(view, node, block.pos + at, shown, underTop))
      return inside < 0 ? -1 : at + 1 + inside
    })
    // Lines above and below a placed picture stand far apart.
    const apart = lines[i + 1].top - lines[i].bottom + letters
    const isApart = copy && pictureEdge === undefined && lineHeight && apart > lineHeight * 1.4
    const between = isApart ? (apart - lineHeight) / 2 / block.zoom : 0
    const cut = { index: i + 1, before: height - between, after: height + between, repeat: 0, pos }
    if (!around.length) return [cut]
    const before = Math.max(...around.map(({ bottom }) => heightOf(bottom)))
    beside.push({ ...cut, before })
    return []
  })
  return { cuts, beside, lines }
}

/** A picture that takes the lines of its paragraph some room; heights count from the block's top. */
interface PictureRoom {
  picture: HTMLElement
  at: number
  isFirst: boolean // ahead of the first words
  isInLine: boolean
  /** Where it begins by itself, when text runs around it. */
  ownTop?: number
  top: number
  bottom: number
  edge: number // without its margin: right under one beside the text, that one's serves both
}

function picturesIn(block: Block): PictureRoom[] {
  const { view, node, pos, element, zoom, copy } = block
  const heightOf = measurer(block)
  const rooms = roomsBeside(element, zoom)
  const found: PictureRoom[] = []
  let isFirst = true
  node.forEach((child, offset) => {
    isFirst &&= !child.isText
    if (child.isText) return
    const at = 1 + offset
    const picture = copy ? copy.elementAt.get(at) : view.nodeDOM(pos + at)
    // A copy may leave out the beginning of its block.
    if (!(picture instanceof HTMLElement) || !element.contains(picture)) return
    const beside = rooms.find(room => room.picture === picture)
    const isInLine = !beside && !picture.classList.contains('img-wrap-block')
    if (isInLine && !isFirst && picture.offsetHeight < block.contentH / 4) return
    const { above, below } = beside ? { above: beside.top, below: beside.bottom } : roomOf(picture, zoom)
    const top = heightOf(above)
    const edge = top + px(getComputedStyle(picture).marginTop)
    const ownTop = beside && heightOf(beside.ownTop)
    const bottom = heightOf(below) + (isInLine ? underPicture(element) : 0)
    found.push({ picture, at, isFirst, isInLine, ownTop, top, bottom, edge })
  })
  // Lines that begin a paragraph end above and below their pictures, unless others stand there.
  const isLine = found.every(({ isFirst, isInLine }) => !isFirst || isInLine)
  return isLine ? found.filter(({ isFirst }) => !isFirst) : found
}

/** Before pictures that stand ahead of a paragraph's first words, under other pictures, placed ones among them. */
function firstPictureCuts({ copy }: Block, pictures: readonly PictureRoom[]): Cut[] {
  const cuts: Cut[] = []
  let above = 0
  for (const { at, ownTop, top, bottom, edge } of pictures) {
    const isUnder = above > 0 ? edge > above - 1 : ownTop !== undefined && top > ownTop + 1
    if (isUnder && at !== copy?.from)
      cuts.push({ index: cuts.length + 1, before: above, after: top, repeat: 0, pos: () => at })
    above = Math.max(above, bottom)
  }
  return cuts
}

/**
 * What a copied paragraph takes of its page when that ends before one of its pictures. What comes after that one may
 * stand beside those before it, or above them: in Arabic the browser stacks pictures from the last to the first.
 */
function beginningUntil({ element, zoom }: Block, picture: HTMLElement) {
  const beginning = element.cloneNode(true) as HTMLElement
  const at = [...element.querySelectorAll('*')].indexOf(picture)
  const first = beginning.querySelectorAll('*')[at]
  const rest = element.ownerDocument.createRange()
  const before = first.previousSibling
  const isJoined = before instanceof Element && before.matches('.ProseMirror-separator')
  rest.setStartBefore(isJoined ? before : first)
  rest.setEnd(beginning, beginning.childNodes.length)
  rest.deleteContents()
  element.replaceWith(beginning)
  const { top, bottom } = beginning.getBoundingClientRect()
  const alone = [...beginning.querySelectorAll('.img-wrap-block')].map(picture => roomOf(picture, zoom).below)
  const end = Math.max(bottom, ...alone, ...roomsBeside(beginning, zoom).map(room => room.bottom))
  const lines = linesOf(beginning).length
  beginning.replaceWith(element)
  return { height: (end - top) / zoom, lines }
}

/**
 * Before pictures that stand among the words of their paragraph, where no page may end right above the line that they
 * belong to, as `between` has it: the line ends with the page then.
 */
function laterPictureCuts(block: Block, pictures: readonly PictureRoom[], between: readonly Cut[]): Cut[] {
  const { element, copy } = block
  if (!copy) return []
  const lineHeight = px(getComputedStyle(element).lineHeight)
  const least = leastLines(block.node)
  return pictures.flatMap(room => {
    const { picture, at, isInLine } = room
    if (at === copy.from) return []
    const { height, lines } = beginningUntil(block, picture)
    const hasLine = between.some(
      ({ index, before }) => index >= least && before > height - lineHeight * 1.5 && before < height + 2,
    )
    if (hasLine && !fillsPage(block, room)) return []
    const isOwnLine =
      isInLine && fillsPage(block, room) && between.some(({ before }) => Math.abs(before - height) < 1)
    return [{ index: lines, before: height, after: height, repeat: 0, pos: () => at, partsLine: !isOwnLine }]
  })
}

/** No page holds a line above such a picture. */
const fillsPage = ({ element, contentH }: Block, { top, bottom }: PictureRoom) =>
  bottom - top + px(getComputedStyle(element).lineHeight) > contentH

/** Where fewer lines stand beside the last picture, or under it, all words behind that one go on. */
function lastLinesCut(
  { node }: Block,
  { cuts, beside, lines }: ReturnType<typeof lineCuts>,
  pictures: readonly PictureRoom[],
  split: SplitInfo,
): Cut | undefined {
  const picture = pictures.findLast(({ ownTop }) => ownTop !== undefined)
  if (!picture || picture.at >= node.content.size) return
  const { at, bottom } = picture
  const last = lines.length - leastLines(node)
  const cut = [...cuts, ...beside].find(({ index, before }) => index === last && before > bottom - 1)
  // Words before a picture may stand under the line where it begins.
  if (cut) return { ...cut, pos: () => Math.max(cut.pos(), at + 1), partsLine: true }
  return { index: 1, before: bottom, after: bottom, repeat: 0, pos: () => at + 1, partsLine: true, split }
}

/** `isTall` allows cuts that no block should have that fits a page. */
export function textCuts(block: Block, isTall = false): CutInfo | null {
  const { node, element, zoom } = block
  const least = leastLines(node)
  const found = lineCuts(block, node, 0, element)
  const { cuts: between, lines } = found
  const pictures = isTall ? picturesIn(block) : []
  // Beside narrower ones stand lines of their own, between which pages end, unless those lines are too few for that.
  const isWide = ({ picture }: PictureRoom) => picture.offsetWidth > element.clientWidth * 0.9
  const height = ownHeight(element, zoom)
  const mayEndNear = (picture: PictureRoom) => {
    // One that fills its page has no use for the end right above it.
    const top = picture.top + (fillsPage(block, picture) ? 1 : 0)
    const above =
      between.findLast(({ index, before }) => index >= least && before < top)?.after ??
      Math.min(0, pictures[0].top)
    const below = between.find(({ before }) => before >= top)?.before ?? height + block.hang
    return below - above <= block.contentH
  }
  const later = pictures.filter(picture => !picture.isFirst && (isWide(picture) || !mayEndNear(picture)))
  const atPictures = firstPictureCuts(
    block,
    pictures.filter(({ isFirst }) => isFirst),
  )
  const last = atPictures.at(-1)
  const most = atPictures.length * least // each picture counts as that many lines
  const under = last
    ? between.filter(({ index, before }) => index >= least && before > last.before + 1)
    : between
  const atLater = laterPictureCuts(block, later, under)
  // Above a picture that fills its page the text ends as at the paragraph's end, be it after one line.
  const filling = pictures.filter(picture => !picture.isFirst && fillsPage(block, picture))
  const forced = filling.flatMap(
    ({ at, top }) =>
      atLater.find(cut => cut.pos() === at) ?? under.find(({ before }) => Math.abs(before - top) < 1) ?? [],
  )
  const isNearForced = ({ index, before }: Cut) =>
    forced.some(cut => before < cut.before - 1 && cut.index - index < least)
  const beside = later.filter(({ ownTop }) => ownTop !== undefined)
  const ends = [...new Set([...beside, ...filling])].map(({ bottom }) => bottom)
  const counting = [...ends, ...forced.map(({ before }) => before)]
  const piecesAbove = ({ index, before }: Cut) =>
    index + most + counting.filter(end => end < before + 1).length * least
  const cuts = [
    ...atPictures.map(cut => ({ ...cut, index: cut.index * least })),
    ...[...under.filter(cut => !isNearForced(cut)), ...atLater]
      .sort((a, b) => a.before - b.before)
      .map(cut => ({ ...cut, index: piecesAbove(cut) })),
  ]
  if (!cuts.length && !pictures.length) return null
  const split: SplitInfo = {
    kind: 'text',
    offset: offsetOf(block, element),
    inset: insetOf(element),
    ground: groundOf(block, element),
    justified: isJustified(element),
  }
  const short = { ...split, justified: false }
  const lastLines = lastLinesCut(block, found, pictures, short)
  if (!cuts.length && !lastLines) return null
  return {
    height: ownHeight(element, zoom),
    hang: block.hang,
    cuts: cuts.map(cut => (cut.partsLine ? { ...cut, split: short } : cut)),
    pieces: lines.length + most + counting.length * least,
    minFirst: least,
    minNext: least,
    minLast: least,
    split,
    lastLines,
  }
}

/** Of a block that fits a page. */
export function ordinaryCuts(block: Block, notes: readonly MeasuredNote[]): CutInfo | null {
  const { name } = block.node.type
  const cuts = name === 'table' ? rowCuts(block) : name === 'paragraph' ? textCuts(block) : listCuts(block)
  return cuts && { ...cuts, notes: notesAt(block, notes) }
}

/** Between the items of a list and between their lines, by the rules that hold for paragraphs. */
function listCuts(block: Block): CutInfo | null {
  const { node, element, zoom } = block
  const cuts = clearOfPictures(block, cutsInside(block, node, 0, element)).filter(({ isPoor }) => !isPoor)
  return cuts.length ? { ...anyOf(cuts), height: ownHeight(element, zoom) } : null
}

/** Shading and borders of a block would run on between its columns. */
export const withoutGround = (info: CutInfo | null): CutInfo | null =>
  info?.cuts.some(({ split }) => (split ?? info.split).ground) ? null : info

/** Between the items of a list, where no picture reaches down from the one above. */
export function itemCuts(block: Block, notes: readonly MeasuredNote[]): CutInfo | null {
  const { node, element, zoom } = block
  const cuts = clearOfPictures(block, cutsInside(block, node, 0, element, false)).map(cut => ({
    ...cut,
    split: { ...cut.split!, inset: insetOf(element) },
  }))
  if (!cuts.length) return null
  return { ...anyOf(cuts), height: ownHeight(element, zoom), notes: notesAt(block, notes) }
}

/** Between the rows of a copied table, as they stand in columns; its header rows stand again in each. */
export function rowCutsInColumns(block: Block, notes: readonly MeasuredNote[]): CutInfo | null {
  const { node, element, zoom, copy } = block
  const found = rowsOf(element, node)
  if (!found) return null
  const { table } = found
  const columns = widthsOf(table, zoom)
  if (columns.length > MOST_TABLE_COLUMNS || table.offsetWidth > element.clientWidth + 1) return null
  const split = rowSplit(block, node, found)
  const { offset, inset, headHeight, headers } = split
  const head = headers
    ? { html: `${split.table}<tbody>${headers}</tbody></table>`, height: headHeight }
    : undefined
  const rows = {
    width: table.getBoundingClientRect().width / zoom,
    columns,
    head,
    isTogether: heldRows(node).size > 0,
    isRightToLeft: getComputedStyle(table).direction === 'rtl',
  }

  const styles = stylesOfRows(node, rows)
  element.classList.add(...classOfTable(rows).split(' '))
  element.style.cssText += `; ${styles.get(0)}`
  node.forEach((_row, offset) => {
    const shown = copy!.elementAt.get(1 + offset) as HTMLElement
    shown.classList.remove(ROW_LED) // it may have stood elsewhere, and among other rows
    shown.style.cssText = styles.get(1 + offset) ?? ''
  })
  const info = rowCuts(block)
  if (!info) return null
  const line = rows.isTogether ? SHARED_LINE / 2 : 0 // others have all of it on both sides
  return {
    ...info,
    cuts: info.cuts.map(cut => ({
      ...cut,
      before: cut.before + line,
      after: cut.after - line,
      repeat: headHeight,
      whole: info.height,
    })),
    notes: notesAt(block, notes),
    split: { kind: 'block', offset, inset, margins: { above: 0, below: 0 }, rows },
  }
}

/** A table that stands in columns, as it was read last. */
export interface TableApart {
  node: PmNode
  info: CutInfo
  width: number // of its element
}

/**
 * The same after an edit, from the rows on screen: each is as high there as in a copy, if all that says how wide they are
 * has stayed. Long tables would else be laid out anew for every letter.
 */
export function rowCutsInPlace({ node, element, zoom }: Block, before?: TableApart): CutInfo | null {
  if (!before || before.width !== element.clientWidth || !hasSameFrame(node, before.node)) return null
  if (element.querySelector('.img-wrap-left, .img-wrap-right')) return null
  const found = rowsOf(element, node)
  const { info } = before
  const rows = info.split.kind === 'block' && info.split.rows
  const held = heldRows(node)
  if (!found || !rows || rows.isTogether !== held.size > 0) return null
  // Rows with merged cells have widths of their own, once they are drawn.
  const styles = stylesOfRows(node, rows)
  const isDrawn = ({ style }: HTMLElement, own?: string) =>
    style.cssText.match(/--cell-width-[^;]+/g)?.join('; ') === own
  const { repeat } = info.cuts[0]
  const cuts: Cut[] = []
  let height = rows.isTogether ? SHARED_LINE : 0
  let start = 1 // of the row
  for (const [i, row] of found.rows.entries()) {
    const at = start
    if (!isDrawn(row, styles.get(at))) return null
    if (i && !held.has(i))
      cuts.push({ index: i, before: height, after: height - SHARED_LINE, repeat, pos: () => at })
    height += row.getBoundingClientRect().height / zoom - (i && !rows.isTogether ? SHARED_LINE : 0)
    start += node.child(i).nodeSize
  }
  if (!cuts.length) return null
  return { ...info, height, cuts: cuts.map(cut => ({ ...cut, whole: height })), pieces: found.rows.length }
}

/** Header rows and the widths of columns. */
function hasSameFrame(node: PmNode, before: PmNode): boolean {
  const headers = headerCount(node)
  const widths = (table: PmNode) =>
    JSON.stringify(table.firstChild?.children.map(({ attrs }) => attrs.colwidth))
  const isSame = node.hasMarkup(before.type, before.attrs) && node.attrs.fit !== 'contents'
  if (!isSame || headers !== headerCount(before) || widths(node) !== widths(before)) return false
  if (node.firstChild?.childCount !== before.firstChild?.childCount) return false
  return node.children.slice(0, headers).every((row, i) => row === before.child(i))
}

export interface Rows {
  table: HTMLTableElement
  rows: HTMLTableRowElement[]
}

export function rowsOf(element: Element, node: PmNode): Rows | null {
  const table = element.matches('table')
    ? (element as HTMLTableElement)
    : element.querySelector<HTMLTableElement>('table')
  if (!table) return null
  const rows = [...table.rows].filter(
    row => row.closest('table') === table && !row.classList.contains('ProseMirror-widget'),
  )
  return rows.length === node.childCount ? { table, rows } : null
}

/** Rows that a cell from above reaches into: no page ends between them and the row above. */
function heldRows(table: PmNode): Set<number> {
  const held = new Set<number>()
  table.forEach((row, _offset, r) => {
    row.forEach(cell => {
      for (let n = 1; n < (Number(cell.attrs.rowspan) || 1); n++) held.add(r + n)
    })
  })
  return held
}

function headerCount(table: PmNode): number {
  let headers = 0
  while (headers < table.childCount && table.child(headers).attrs.repeatHeader) headers++
  return headers
}

/** A header row as later pages show it. A cell that is merged down into the body shows its text only where that fits. */
function headerCopy(row: HTMLTableRowElement, rowsLeft: number, bottom: number, zoom: number): string {
  const copy = row.cloneNode(true) as HTMLTableRowElement
  copy.style.height = `${row.getBoundingClientRect().height / zoom}px`
  for (const [c, cell] of [...row.cells].entries()) {
    if (cell.rowSpan <= rowsLeft) continue
    const blocks = blocksIn(cell).map(block => block.getBoundingClientRect())
    const room = bottom - cell.getBoundingClientRect().top
    copy.cells[c].rowSpan = rowsLeft
    if (blocks.at(-1)!.bottom - blocks[0].top > room) copy.cells[c].replaceChildren()
  }
  for (const turn of copy.querySelectorAll(`.${TURN}`)) turn.remove()
  return copy.outerHTML
}

const blocksIn = (cell: Element) =>
  [...cell.children].filter(({ classList }) => !classList.contains('ProseMirror-widget'))

const widthsOf = (table: HTMLTableElement, zoom: number): number[] =>
  [...table.querySelectorAll(':scope > colgroup > col')].map(
    column => column.getBoundingClientRect().width / zoom,
  )

/** How a page's end between two rows is drawn, with the header rows that stand again under it. */
function rowSplit(block: Block, node: PmNode, { table, rows }: Rows): RowSplit {
  let colspan = 0
  node.child(0).forEach(cell => {
    colspan += Number(cell.attrs.colspan) || 1
  })
  const { zoom, contentH } = block
  const { left } = table.getBoundingClientRect()
  const offset = (left - rootOf(block).getBoundingClientRect().left) / zoom
  const inset = (left - block.element.getBoundingClientRect().left) / zoom
  const bare: RowSplit = { kind: 'row', offset, inset, colspan, headHeight: 0, headers: '', table: '' }
  const count = headerCount(node)
  if (!count || count === rows.length) return bare
  const { bottom } = rows[count - 1].getBoundingClientRect()
  const headHeight = (bottom - rows[0].getBoundingClientRect().top) / zoom
  // Headers that leave no room for rows stand once.
  if (headHeight >= contentH / 2) return bare

  const frame = table.cloneNode(false) as HTMLElement
  frame.style.width = `${table.offsetWidth}px`
  frame.dir = getComputedStyle(table).direction
  const columns = table.querySelector(':scope > colgroup')?.cloneNode(true) as HTMLElement | undefined
  if (table.dataset.fit === 'contents' || block.element.classList.contains(FITTED)) {
    // The headers alone would make their columns as wide as they need them.
    frame.style.tableLayout = 'fixed'
    const widths = widthsOf(table, zoom)
    for (const [i, column] of [...(columns?.children ?? [])].entries())
      (column as HTMLElement).style.width = `${widths[i]}px`
  }
  const opening = frame.outerHTML.replace(/<\/table>$/i, '')
  const headers = rows.slice(0, count).map((row, r) => headerCopy(row, count - r, bottom, zoom))
  return { ...bare, headHeight, headers: headers.join(''), table: opening + (columns?.outerHTML ?? '') }
}

export function rowCuts(block: Block): CutInfo | null {
  const { node, element, zoom } = block
  const found = rowsOf(element, node)
  if (!found || found.rows.length < 2) return null
  const { rows } = found
  const heightOf = measurer(block)
  const boxes = rows.map(row => row.getBoundingClientRect())
  const headers = headerCount(node)
  const split = rowSplit(block, node, found)

  const held = heldRows(node)
  const cuts: Cut[] = []
  let start = 1 // of the row
  for (let i = 0; i < rows.length; i++) {
    const at = start
    if (i && !held.has(i))
      cuts.push({
        index: i,
        before: heightOf(boxes[i - 1].bottom),
        after: heightOf(boxes[i].top),
        repeat: split.headHeight,
        pos: () => at,
      })
    start += node.child(i).nodeSize
  }
  if (!cuts.length) return null
  return {
    height: ownHeight(element, zoom),
    cuts,
    pieces: rows.length,
    minFirst: headers < rows.length ? headers + 1 : 1,
    minNext: 1,
    minLast: 1,
    split,
  }
}

/** For a block higher than a page, whatever it is: every place where a page may end inside it. */
export function cutsOfTall(block: Block, notes: readonly MeasuredNote[]): CutInfo | null {
  const { node, element, zoom } = block
  const info =
    node.type.name === 'table'
      ? tallTable(block)
      : node.type.name === 'paragraph'
        ? textCuts(block, true)
        : anyOf(clearOfPictures(block, cutsInside(block, node, 0, element)))
  if (!info?.cuts.length && !info?.lastLines) return null
  return {
    ...info,
    height: ownHeight(element, zoom),
    always: true,
    notes: notesAt(block, notes),
  }
}

function notesAt(block: Block, notes: readonly MeasuredNote[]): NoteAt[] {
  if (!notes.length) return []
  const heightOf = measurer(block)
  const places: NoteAt[] = []
  const byId = new Map(notes.map(note => [note.id, note]))
  block.node.descendants((node, offset) => {
    const note = node.type.name === 'noteRef' ? byId.get(node.attrs.id) : undefined
    if (!note) return
    const shown = block.copy?.elementAt.get(1 + offset)
    const { top, bottom } =
      shown?.getBoundingClientRect() ?? block.view.coordsAtPos(block.pos + 1 + offset, 1)
    places.push({ ...note, at: heightOf((top + bottom) / 2) })
  })
  return places
}

/** A page ends beside no picture, be it in another item of the list. */
function clearOfPictures(block: Block, cuts: readonly Cut[]): readonly Cut[] {
  const heightOf = measurer(block)
  const pictures = roomsBeside(block.element, block.zoom).map(({ ownTop, bottom }) => ({
    top: heightOf(ownTop),
    bottom: heightOf(bottom),
  }))
  return cuts.filter(
    ({ before }) => !pictures.some(({ top, bottom }) => top < before + 1 && bottom > before + 1),
  )
}

/** Cuts that each know how they are drawn, and of which any will do. */
function anyOf(cuts: readonly Cut[]): CutInfo {
  return {
    height: 0,
    cuts: cuts.map((cut, i) => ({ ...cut, index: i + 1 })),
    pieces: cuts.length + 1,
    minFirst: 1,
    minNext: 1,
    minLast: 1,
    split: { kind: 'text', offset: 0 },
  }
}

/** Where its text begins: a placed picture pushes down its lines, but not their box. */
function textTop(element: Element, placed: readonly Element[]): number {
  const { top } = element.getBoundingClientRect()
  if (!placed.length) return top
  const [line] = linesOf(element.querySelector('p, h1, h2, h3, h4, h5, h6') ?? element)
  const ends = placed.map(float => float.getBoundingClientRect().bottom)
  return line ? Math.max(top, ...ends.filter(end => end <= line.top + 2)) : top
}

/** Cuts between the blocks inside a node and between their lines, from top to bottom; each knows how it is drawn. */
function cutsInside(block: Block, node: PmNode, at: number, element: Element, isDeep = true): Cut[] {
  const ground = groundOf(block, element)
  if (node.isTextblock) {
    const content = (node.type.spec.code && element.querySelector('code')) || element
    const split: SplitInfo = {
      kind: 'text',
      ...placeOf(block, content),
      ground,
      justified: isJustified(element),
    }
    const { cuts, lines } = lineCuts(block, node, at, content)
    const least = leastLines(node)
    return cuts.map(cut => {
      const isPoor = node.attrs.keepLines || cut.index < least || lines.length - cut.index < least
      return { ...cut, split, isPoor }
    })
  }
  if (node.isLeaf) return drawnCuts(block, at, element)
  if (node.type.name === 'table') {
    // In a cell it is cut together with the cells beside that one.
    if (element.closest('td, th')) return cutsThrough(block, node.children, at + 1)
    return tableCuts(block, node, at, element)
  }
  const heightOf = measurer(block)
  const placed = [...rootOf(block).getElementsByClassName('pw-exclusion')]
  const cuts: Cut[] = []
  let above: Element | null = null
  let keepsNext = false
  node.forEach((child, offset) => {
    const childAt = at + 1 + offset
    const shown = shownAt(block, childAt)
    if (!(shown instanceof HTMLElement)) return
    if (above) {
      cuts.push({
        index: 0,
        before: heightOf(above.getBoundingClientRect().bottom),
        after: heightOf(textTop(shown, placed)),
        repeat: 0,
        pos: () => childAt,
        isPoor: keepsNext,
        split: {
          kind: 'block',
          ...placeOf(block, shown.parentElement ?? element),
          margins: { above: edgeMargin(above, 'Bottom'), below: edgeMargin(shown, 'Top') },
          ground,
        },
      })
    }
    if (isDeep) cuts.push(...cutsInside(block, child, childAt, shown))
    above = shown
    keepsNext = Boolean(lastText(child)?.attrs.keepNext)
  })
  return cuts
}

/** The text block that ends a node. */
function lastText(node: PmNode): PmNode | null {
  return node.isTextblock ? node : node.lastChild && lastText(node.lastChild)
}

/** A node that draws its own lines, such as the table of contents: pages end between them. */
function drawnCuts(block: Block, at: number, element: Element): Cut[] {
  const lines = [...element.children].filter(line => !line.classList.contains('pw-turn'))
  const heightOf = measurer(block)
  const place = { offset: offsetOf(block, element), inset: at ? undefined : insetOf(element) }
  return lines.slice(1).map((line, i): Cut => {
    const before = heightOf(lines[i].getBoundingClientRect().bottom)
    const after = heightOf(line.getBoundingClientRect().top)
    return {
      index: 0,
      before,
      after,
      repeat: 0,
      pos: () => at,
      split: { kind: 'drawn', ...place, line: i + 1 },
    }
  })
}

const INHERITED = [
  'color',
  'font-family',
  'font-size',
  'font-style',
  'font-weight',
  'line-height',
  'white-space',
  ...['--line-factor', '--line-base', '--arabic-base'],
]

/** They are drawn inside a cell's text, so they bring along what they inherit in their own place. */
function headOf(table: HTMLTableElement, split: RowSplit): CutHead | undefined {
  if (!split.headers) return undefined
  const holder = document.createElement('div')
  holder.innerHTML = `${split.table}<tbody>${split.headers}</tbody></table>`
  const { style } = holder.firstElementChild as HTMLElement
  // Unlike getComputedStyle, this leaves a line height a factor.
  const inherited = table.computedStyleMap()
  for (const name of INHERITED) style.setProperty(name, String(inherited.get(name)))
  return { html: holder.innerHTML, height: split.headHeight }
}

/**
 * Between the rows of a table that stands `at` in the block. Rows higher than a page, alone or held together by merged
 * cells, are cut at one height through all their cells.
 */
function tableCuts(block: Block, node: PmNode, at: number, element: Element): Cut[] {
  const found = rowsOf(element, node)
  if (!found) return []
  const heightOf = measurer(block)
  const boxes = found.rows.map(row => row.getBoundingClientRect())
  const split = rowSplit(block, node, found)
  const repeat = split.headHeight
  const headers = repeat ? headerCount(node) : 0
  const underHead = heightOf(boxes[0].top) + repeat + 1
  const held = heldRows(node)
  const cuts: Cut[] = []
  node.forEach((_row, offset, r) => {
    if (held.has(r)) return
    const start = at + 1 + offset
    const top = heightOf(boxes[r].top)
    if (r > headers)
      cuts.push({
        index: 0,
        before: heightOf(boxes[r - 1].bottom),
        after: top,
        repeat,
        pos: () => start,
        split,
      })
    let end = r + 1 // of the rows that merged cells hold together
    while (end < boxes.length && held.has(end)) end++
    if (heightOf(boxes[end - 1].bottom) - top + (r < headers ? 0 : repeat) <= block.contentH) return
    const rows = node.children.slice(r, end)
    const heights = boxes.slice(r, end).map(({ height }) => height / block.zoom)
    const through = cutsThrough(block, rows, start, headOf(found.table, split), heights)
    cuts.push(...through.filter(({ before }) => before > underHead))
  })
  return cuts
}

function tallTable(block: Block): CutInfo | null {
  const cuts = tableCuts(block, block.node, 0, block.element)
  return cuts.some(({ split }) => split?.kind === 'cells') ? anyOf(cuts) : rowCuts(block)
}

/** A cell of the rows that are cut; heights count from the block's top. */
interface CellCuts {
  id: number
  cuts: Cut[]
  top: number
  begin: number // of its text
  end: number
  /** Before its first block, for a page that begins with its row. */
  start: Cut
}

function cellCuts(block: Block, cell: PmNode, at: number): CellCuts {
  const heightOf = measurer(block)
  const element = shownAt(block, at) as HTMLElement
  const blocks = blocksIn(element)
  const first = blocks[0] ?? element
  const top = heightOf(element.getBoundingClientRect().top)
  const padding = px(getComputedStyle(element).paddingTop)
  // The page's end rises to the cell's edge, and the room above the text comes after it.
  const margins = { above: padding, below: -padding - edgeMargin(first, 'Top') }
  const split: SplitInfo = { kind: 'block', ...placeOf(block, element), margins }
  return {
    id: at,
    cuts: cutsInside(block, cell, at, element).filter(({ split }) => split?.kind !== 'drawn'),
    top,
    begin: heightOf(first.getBoundingClientRect().top),
    end: heightOf((blocks.at(-1) ?? element).getBoundingClientRect().bottom),
    start: { index: 0, before: top, after: top, repeat: 0, pos: () => at + 1, split },
  }
}

/** Across the table, in the line that the cell at `at` has under it. */
function edgeOf(block: Block, at: number): CutEdge {
  const cell = shownAt(block, at) as HTMLElement
  const { left, width } = reachOf(block, cell.closest('table')!)
  return { left: left + 1, width: width - 2, border: getComputedStyle(cell).borderBottom }
}

const quarters = (height: number) => Math.round(height * 4) / 4

/**
 * Through one row, or through and between rows that merged cells hold together, whose heights are given then; the first
 * stands at `start`.
 */
function cutsThrough(
  block: Block,
  rows: readonly PmNode[],
  start: number,
  head?: CutHead,
  rowHeights: readonly number[] = [],
): Cut[] {
  const isHeld = rowHeights.length > 1
  const heights = new Map<number, number>()
  let at = start
  const byRow = rows.map((row, r) => {
    const cells: CellCuts[] = []
    if (isHeld) heights.set(at, rowHeights[r])
    row.forEach((cell, offset) => {
      cells.push(cellCuts(block, cell, at + 1 + offset))
    })
    at += row.nodeSize
    return cells
  })
  const cells = byRow.flat()
  const edge = cells[0] && edgeOf(block, cells[0].id)
  const rowTops = byRow.slice(1).flatMap(row => row[0]?.top ?? [])
  // Lines of a merged cell run past low rows, and those end their page whole.
  const bottoms = [...rowTops, Math.max(...cells.map(({ end }) => end))]
  const isInTallRow = (height: number) => {
    const r = bottoms.findIndex(bottom => bottom > height)
    return rows.length === 1 || bottoms[r] - (rowTops[r - 1] ?? cells[0].top) > block.contentH / 4
  }
  const lines = cells.flatMap(({ cuts }) => cuts.map(cut => cut.before)).filter(isInTallRow)
  const places = [...new Set([...lines, ...rowTops].map(quarters))].sort((a, b) => a - b)
  // A cell has no cut above its first line or picture, which would hang between the pages.
  const isInFirstLine = (height: number) =>
    cells.some(({ top, begin, end, cuts }) => {
      const bottom = cuts[0]?.before ?? end
      const isUnderTop = begin - top < MOST_PADDING ? quarters(top) < height : begin < height - 1
      return isUnderTop && bottom > height + 1 && bottom - begin < block.contentH / 2
    })
  /** The row that a height goes through, or that begins there. */
  const rowAt = (height: number) => {
    const r = byRow.findLastIndex(row => row[0] && quarters(row[0].top) <= height)
    return [...heights.keys()][Math.max(0, r)]
  }
  return places.flatMap((height): Cut[] => {
    if (isInFirstLine(height)) return []
    const starting = cells
      .filter(({ top }) => quarters(top) === height)
      .map(cell => ({ ...cell, cut: cell.start }))
    const crossing = cells.flatMap(cell => {
      if (cell.top > height - 1 || cell.end <= height + 1) return []
      const cut = cell.cuts.findLast(({ before }) => before <= height + 0.5)
      return cut ? [{ ...cell, cut }] : []
    })
    // The first shows the page's end: so those of later pages come after it.
    const going = [...starting, ...crossing].sort((a, b) => a.id - b.id)
    if (!going.length) return []
    const slack = Math.max(0, ...going.map(({ cut }) => height - cut.after))
    const end = Math.max(...cells.map(cell => cell.end))
    const rest = Math.max(...going.map(({ cut, end }) => end - cut.after))
    const rise = end - (height - slack) - rest
    const pos = remembered(block.view, () => {
      split.cells = going.map(
        ({ cut, id }): CellCut => ({
          cell: id,
          pos: cut.pos(),
          margins: cut.split?.kind === 'block' ? cut.split.margins : undefined,
          inner: cut.split?.kind === 'cells' ? cut.split.cells : undefined, // filled by pos()
          at: cut.before,
          next: cut.after,
          lead: 0,
        }),
      )
      return split.cells.some(({ pos }) => pos < 0) ? -1 : (split.cells[0]?.pos ?? -1)
    })
    const split = {
      kind: 'cells' as const,
      offset: going[0].cut.split?.offset ?? 0,
      inset: going[0].cut.split?.inset,
      ground: reachOf(block, block.element),
      edge,
      head,
      cells: [] as CellCut[],
      held: isHeld ? { heights, cut: rowAt(height), longer: slack } : undefined,
    }
    return [
      {
        index: 0,
        before: height,
        after: height - slack,
        repeat: head?.height ?? 0,
        pos,
        split,
        ...(rows.length === 1 && rise > 0 && { under: { end, rise } }),
      },
    ]
  })
}
