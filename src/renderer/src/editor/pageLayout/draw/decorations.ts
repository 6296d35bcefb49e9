// One pass over the pages as decorations: page ends between and inside blocks, columns, and looks of moved blocks.
import type { Node as PmNode } from '@tiptap/pm/model'
import { Decoration } from '@tiptap/pm/view'
import { placesOf } from '../../positions/places'
import { RAISED } from '../columnText'
import type { PageContributor, Pass } from '../contributor'
import { fitLook } from '../model/fitted'
import type { ColumnRows, CutEdge, CutHead, FlowBreak, Lean, RowSplit, SplitInfo } from '../model/flow'
import { classOfTable, HELD_ROW, ROW_LED, stylesOfRows } from '../model/rowsApart'
import { holdsPlaced, isPlaced } from '../model/spots'
import { div, widgetRoot } from './bands'
import { pageDecor } from './decor'
import { type Drawn, gapBand, SHEET_GAP, Sheets, stacked } from './sheets'

/** A page's end inside a node that draws its own lines: put there by hand once the node is on screen. */
export interface DrawnTurn {
  pos: number
  line: number
  key: string
  draw: () => HTMLElement
  /** How far the lines after it stand to the side, where margins face each other. */
  left: number
}

export interface PageDecorations {
  decorations: Decoration[]
  drawnTurns: DrawnTurn[]
}

interface WidgetOptions {
  side?: number
  marks?: []
}

const sum = (widths: readonly number[]) => widths.reduce((all, width) => all + width, 0)

const BOX_GAP = 16 // px between text boxes that stand beside each other

const DROPPING = ['dragenter', 'dragover', 'drop'] // also on the white foot of a page
const DIVIDED = 'table, ul, ol' // but no row or item begins where one goes on on the next page

/** Other events in a widget are no business of the editor, which reads neither its text nor a selection in it. */
function widget(pos: number, key: string, draw: () => HTMLElement, options: WidgetOptions = {}): Decoration {
  return Decoration.widget(pos, draw, {
    side: -1,
    ...options,
    key,
    ignoreSelection: true,
    stopEvent: ({ type, target }) =>
      !DROPPING.includes(type) || (target as Element).closest(DIVIDED) !== null,
  })
}

export function buildDecorations(pass: Pass, contributors: readonly PageContributor[]): PageDecorations {
  const { flow, box, view } = pass
  const { doc } = view.state
  const sheets = new Sheets(pass, contributors)
  const decorations: Decoration[] = []
  const drawnTurns: DrawnTurn[] = []
  const shared = [box.left, box.right, box.top, box.bottom, box.w].join()
  const between = (pos: number, name: string, above: number, below: number, content: Drawn, side = -1) => {
    const key = [name, shared, above, below, content.key].join('|')
    const draw = () => {
      const root = widgetRoot(above, below, box)
      content.into(root)
      return root
    }
    decorations.push(widget(pos, key, draw, { side }))
  }

  const lastFill = flow.endPages[0]?.fill ?? flow.endFill
  const fills = [...flow.breaks.map(({ fill }) => fill), lastFill]
  between(0, 'first', 0, flow.firstMargin, sheets.pageStart(1, fills[0], 'pw-header'))

  let page = 1
  const cutTables = new Set<number>()
  const heldRows = new Map<number, { height: number; gaps: number }>()
  const boxPages = pagesWithBoxes(pass)
  const leaning = leaningParts(doc, flow.leans)
  const leftAt = (at: number) => leaning.nodes.find(({ pos }) => pos === at)?.left ?? 0
  const tablesApart = new Map<number, ColumnRows>()
  const setApart = (pos: number, split?: SplitInfo) => {
    if (split?.kind === 'block' && split.rows) tablesApart.set(doc.resolve(pos).before(), split.rows)
  }
  flow.breaks.forEach((end, i) => {
    const nextFill = fills[i + 1]
    const { pos, prevMargin, nextMargin, fill, blank } = end
    const split = end.split && standingIn(leaning, end.split, pos)
    setApart(pos, split)
    if (!split) {
      between(pos, 'break', prevMargin, nextMargin, sheets.turn(page, fill, nextFill, blank))
    } else if (split.kind === 'row') {
      decorations.push(...rowTurn(pass, sheets, end, split, page, nextFill, leftAt(pos)))
      const $pos = doc.resolve(pos)
      cutTables.add($pos.before($pos.depth))
    } else if (split.kind === 'cells') {
      decorations.push(...cellTurns(pass, sheets, end, split, page, nextFill))
      if (split.held) {
        const start = pos - split.cells[0].pos
        const { heights, cut, longer } = split.held
        for (const [at, height] of heights) {
          const row = heldRows.get(start + at) ?? { height, gaps: 0 }
          if (at === cut) {
            row.height += longer + sheets.heightOfTurn(page, fill, nextFill) + (split.head?.height ?? 0)
            row.gaps += SHEET_GAP
          }
          heldRows.set(start + at, row)
        }
      }
    } else {
      const content = sheets.turn(page, fill, nextFill)
      const key = [split.kind, shared, split.offset, JSON.stringify(split.ground), content.key].join('|')
      if (split.kind === 'drawn') {
        const before = drawnTurns.filter(turn => turn.pos === pos).length
        const left = flow.leans.filter(({ from }) => from === pos)[before]?.left ?? 0
        const draw = () => blockTurn(pass, split, content)
        drawnTurns.push({ pos, line: split.line, key: `${key}|${left}`, draw, left })
      } else if (split.kind === 'block') {
        const { margins, rows } = split
        const { isBeside } = end
        const left = rows && leftAt(pos)
        const blockKey = `${key}|${margins.above},${margins.below}|${left}|${rows?.head?.html}|${isBeside}`
        const draw = () => {
          const turn = withHead(blockTurn(pass, split, content, margins), rows, left)
          if (isBeside) turn.classList.add('pw-beside-pictures')
          return turn
        }
        decorations.push(widget(pos, blockKey, draw))
      } else {
        decorations.push(...joints(pass, pos, split.justified ? 'pw-stretch' : ''))
        const draw = () => {
          const turn = inlineTurn(pass, split, content)
          if (end.isBeside) turn.classList.add('pw-beside-pictures')
          return turn
        }
        decorations.push(widget(pos, `${key}|${end.isBeside}`, draw, { marks: [] }))
      }
    }
    page += blank ? 2 : 1
  })

  for (const { pos, back, prevMargin, nextMargin } of flow.jumps) {
    const draw = () => {
      const root = widgetRoot(prevMargin + back + 1, nextMargin, box)
      root.classList.add('pw-jump')
      return root
    }
    decorations.push(widget(pos, ['jump', shared, back, prevMargin, nextMargin].join('|'), draw))
  }
  for (const { pos, back, split, isAround } of flow.turns) {
    if (split?.kind === 'text') decorations.push(...joints(pass, pos, split.justified ? 'pw-fullwidth' : ''))
    setApart(pos, split)
    const rows = split?.kind === 'block' ? split.rows : undefined
    const left = rows && leftAt(pos)
    const draw = () => withHead(columnTurn(back, split, isAround), rows, left)
    const key = `column|${back}|${left}|${isAround}|${JSON.stringify(split)}`
    decorations.push(widget(pos, key, draw, { marks: [] }))
  }
  for (const { pos, height } of flow.rises) {
    const draw = () => {
      const rise = div('pw-rise') // without height, so that the margins around it meet
      rise.style.marginTop = `${-height}px`
      return rise
    }
    decorations.push(widget(pos, `rise|${height}`, draw))
  }
  for (const { pos, height, prevMargin, nextMargin } of flow.gaps) {
    const room: Drawn = { key: String(height), into: root => root.append(fillOf(height)) }
    between(pos, 'room', prevMargin, nextMargin, room, -1.2) // on the page that may end there
  }
  for (const { pos, side, width, height } of flow.narrowings) {
    const draw = () => {
      const beside = document.createElement('span')
      beside.className = 'pw-narrowing'
      beside.contentEditable = 'false'
      beside.style.float = side
      beside.style.width = `${width}px`
      beside.style.height = `${height}px`
      return beside
    }
    decorations.push(widget(pos, `narrow|${side}|${width}|${height}`, draw, { side: -0.8, marks: [] }))
  }
  let boxBefore = { float: '', end: -1, reach: 0 }
  for (const { pos, size, left, lean, maxWidth, height, isUnder, isApart, fit } of flow.placed) {
    const { type, attrs } = doc.nodeAt(pos)!
    if (maxWidth === null && !lean && boxPages.has(pass.pageAt(pos))) {
      const style = `position: relative; left: ${box.right - box.left}px`
      // Placed pictures need their block where it stands: only its text moves.
      if (!holdsPlaced(doc.nodeAt(pos)!)) {
        decorations.push(nodeLook(pos, pos + size, { style, 'data-placed': 'page' }))
        continue
      }
      for (const [start, end] of withoutPlaced(doc, pos + 1, pos + size - 1))
        decorations.push(Decoration.inline(start, end, { style }, { key: `lean|${style}` }))
      continue
    }
    const moved = lean ? `; position: relative; left: ${lean}px` : ''
    if (type.name === 'textBox' && maxWidth === null) {
      const { float } = attrs
      const width = Number(attrs.width)
      const reach = boxBefore.reach + width + BOX_GAP
      // Two boxes of one side stand beside each other where they find room, and the first has moved both.
      const isBeside = boxBefore.end === pos && boxBefore.float === float && reach <= box.textW
      boxBefore = { float, end: pos + size, reach: isBeside ? reach : width + BOX_GAP }
      const style = besideMargin(float, isBeside ? 0 : left) + moved
      decorations.push(nodeLook(pos, pos + size, { style, 'data-placed': 'page' }))
      continue
    }
    const width = maxWidth === null ? box.textW - ownIndents(pass, pos) : maxWidth
    // On paper only a box whose size does not count its text stays whole, as that is moved up into the columns.
    const fixed = height === undefined ? '' : `; height: ${height}px; contain: size layout`
    const clear = isUnder ? '; clear: both' : ''
    const apart = isApart ? '; display: flow-root' : ''
    // Both sides are said: which of them gives way depends on the direction of the text around. A block that stands
    // clear of floats would else move out of its column to find room.
    const right = maxWidth === null ? 'auto' : `${box.textW - left - width}px`
    const style = `margin-left: ${left}px; margin-right: ${right}; width: ${width}px; max-width: none${fixed}${clear}${apart}${moved}`
    const look = fit && fitLook(fit)
    decorations.push(
      nodeLook(pos, pos + size, {
        ...look,
        style: look?.style ? `${style}; ${look.style}` : style,
        'data-placed': maxWidth === null ? 'page' : 'column',
      }),
    )
  }
  for (const { pos, size, look } of flow.taken) decorations.push(nodeLook(pos, pos + size, { style: look }))
  const together = [...tablesApart].flatMap(([pos, { isTogether }]) =>
    isTogether ? { from: pos, to: pos + doc.nodeAt(pos)!.nodeSize } : [],
  )
  const rowLefts = new Map<number, number>()
  for (const { pos, end, left, wider, isAround } of leaning.nodes) {
    if (together.some(({ from, to }) => from < pos && pos < to)) {
      rowLefts.set(pos, left)
      continue
    }
    // What is only shown elsewhere would run around the pictures of its first column.
    const style = isAround
      ? `position: relative; margin-left: ${left}px; margin-right: ${-left - wider}px`
      : `position: relative; left: ${left}px${wider ? `; margin-right: ${-wider}px` : ''}`
    decorations.push(nodeLook(pos, end, { style }))
  }
  for (const { from, to, left, top = 0 } of leaning.texts) {
    const style = `position: relative; left: ${left}px${top ? `; top: ${top}px` : ''}`
    const look = top ? { style, class: RAISED } : { style }
    for (const [start, end] of withoutPlaced(doc, from, to))
      decorations.push(Decoration.inline(start, end, look, { key: `lean|${style}` }))
  }
  // Also when its rows stay where they are: the other kind of lines would change their heights, and so the cuts.
  const hasShifts = pass.layout.mirrorMargins && box.left !== box.right
  const look = hasShifts ? 'pw-split-table pw-leaning' : 'pw-split-table'
  for (const pos of cutTables)
    decorations.push(nodeLook(pos, pos + doc.nodeAt(pos)!.nodeSize, { class: look }))
  for (const [pos, { height, gaps }] of heldRows) {
    const style = `--row-height: ${height}px; --row-gaps: ${gaps}px`
    decorations.push(nodeLook(pos, pos + doc.nodeAt(pos)!.nodeSize, { style, class: HELD_ROW }))
  }
  for (const [pos, rows] of tablesApart) decorations.push(...rowsApart(doc, pos, rows, rowLefts))
  for (const { decorations: own } of contributors) if (own) decorations.push(...own(pass))

  const last = flow.endPages.length
    ? sheets.endnotes(flow.endPages)
    : sheets.pageEnd(flow.pages, flow.endFill)
  between(doc.content.size, 'end', flow.lastMargin, 0, last, 1)
  return { decorations, drawnTurns }
}

interface Leaning {
  /** What begins on such a page or in such a column stands there as a whole: an item with its number. */
  nodes: { pos: number; end: number; left: number; wider: number; isAround?: boolean }[]
  /** What is left of a text that began elsewhere, from where that stands. */
  texts: Lean[]
}

function leaningParts(doc: PmNode, leans: readonly Lean[]): Leaning {
  const nodes: Leaning['nodes'] = []
  const texts: Lean[] = []
  const add = (node: PmNode, pos: number, own: readonly Lean[], held?: Lean) => {
    if (node.inlineContent) {
      const end = pos + node.nodeSize
      for (const lean of own) {
        const left = lean.left - (held?.left ?? 0)
        if (lean.from <= pos || lean.from >= end || !(left || lean.top)) continue
        texts.push({ ...lean, to: Math.min(lean.to, end), left })
      }
      return
    }
    node.forEach((child, offset) => {
      const start = pos + 1 + offset
      const end = start + child.nodeSize
      const lean = own.find(({ from, to }) => from <= start && start < to)
      const left = (lean?.left ?? 0) - (held?.left ?? 0)
      const wider = (lean?.wider ?? 0) - (held?.wider ?? 0)
      if (left || wider) nodes.push({ pos: start, end, left, wider, isAround: lean?.isAround })
      if (own.some(({ from }) => from > start && from < end)) add(child, start, own, lean)
    })
  }
  const blocks = new Set(leans.map(({ from }) => doc.resolve(from).before(1)))
  for (const pos of blocks) {
    const node = doc.nodeAt(pos)!
    const own = leans.filter(({ from }) => from >= pos && from < pos + node.nodeSize)
    add(node, pos, own)
  }
  return { nodes, texts }
}

/** A page's end inside them is drawn from where they stand. */
function standingIn({ nodes }: Leaning, split: SplitInfo, at: number): SplitInfo {
  const moved = nodes.reduce((sum, { pos, end, left }) => (pos < at && at < end ? sum + left : sum), 0)
  return moved ? { ...split, offset: split.offset + moved } : split
}

/** Text from one place to another. The placed pictures between have spots of their own. */
function withoutPlaced(doc: PmNode, from: number, to: number): [number, number][] {
  const ranges: [number, number][] = []
  let start = from
  doc.nodesBetween(from, to, (node, pos) => {
    if (!isPlaced(node)) return
    ranges.push([start, pos])
    start = pos + node.nodeSize
  })
  return [...ranges, [start, to] as [number, number]].filter(([start, end]) => start < end)
}

export function nodeLook(from: number, to: number, attributes: Record<string, string>): Decoration {
  return Decoration.node(from, to, attributes, { key: JSON.stringify(attributes) })
}

const fillOf = (height: number) => {
  const fill = div('pw-fill pw-open')
  fill.style.height = `${height}px`
  return fill
}

/**
 * With facing margins these pages move as a whole: in other margins, text boxes would find other room beside each other
 * and beside placed pictures.
 */
export function pagesWithBoxes({ view, layout, flow, pageAt }: Pass): Set<number> {
  const { doc } = view.state
  const pages = new Set<number>()
  if (!layout.mirrorMargins) return pages
  for (const { node, pos, parent } of placesOf(doc, 'textBox')) if (parent === node) pages.add(pageAt(pos))
  if (!pages.size) return pages
  // Columns have margins of their own, a heading its number, and a page's end the place of its block.
  const inColumns = new Set(
    flow.placed.filter(({ maxWidth }) => maxWidth !== null).map(({ pos }) => pageAt(pos)),
  )
  for (const { node, pos } of placesOf(doc, 'image')) {
    if (!isPlaced(node)) continue
    const $pos = doc.resolve(pos)
    const page = pageAt($pos.before(1))
    const isCut = pageAt($pos.end(1)) > page
    if (isCut || inColumns.has(page) || $pos.node(1).type.name !== 'paragraph') pages.delete(page)
  }
  return pages
}

/** A text box keeps its width where margins face each other, and the text beside it its room. */
function besideMargin(float: string, left: number): string {
  if (float === 'right') return `margin-right: ${-left}px`
  return float === 'left' ? `margin-left: ${left}px` : `position: relative; left: ${left}px`
}

function ownIndents({ view }: Pass, pos: number): number {
  const { indent, indentRight } = view.state.doc.nodeAt(pos)!.attrs
  return (Number(indent) || 0) + (Number(indentRight) || 0)
}

/** One page wide, and moved so that its left edge is the page's. */
function pageWide({ box }: Pass, { offset, ground }: SplitInfo): HTMLElement {
  const root = div('page-widget pw-wide')
  if (ground) {
    root.classList.add('pw-grounded')
    root.style.setProperty('--ground-left', `${ground.left}px`)
    root.style.setProperty('--ground-width', `${ground.width}px`)
  }
  root.contentEditable = 'false'
  root.style.width = `${box.w}px`
  root.style.marginLeft = `${-offset}px`
  return root
}

/** Over the shading of the block, the decoration of both pages shows again in their margins. */
function coverGround(root: HTMLElement, { layout, box }: Pass, { ground }: SplitInfo): void {
  const header = root.querySelector<HTMLElement>(':scope > .pw-header')
  const footer = root.querySelector<HTMLElement>(':scope > .pw-footer')
  if (!ground || !header || !footer) return
  const page = Number(header.dataset.page)
  const bands: [HTMLElement, number, number][] = [
    [footer, page - 1, box.h - box.bottom],
    [header, page, 0],
  ]
  for (const [band, shown, above] of bands) {
    const cover = div('pw-ground')
    const decor = pageDecor(layout, shown)
    if (decor) {
      decor.style.translate = `${-ground.left}px ${-above}px`
      decor.style.width = `${box.w}px`
      cover.append(decor)
    }
    band.prepend(cover)
  }
}

function inlineTurn(pass: Pass, split: SplitInfo, content: Drawn): HTMLElement {
  const holder = document.createElement('span')
  holder.className = 'pw-turn pw-inline-wrap'
  const root = pageWide(pass, split)
  content.into(root)
  coverGround(root, pass, split)
  holder.append(root)
  return holder
}

/** Takes the text back up to where its columns begin. */
function columnTurn(back: number, split?: SplitInfo, isAround = false): HTMLElement {
  const turn = document.createElement(split?.kind === 'block' ? 'div' : 'span')
  turn.className = 'pw-column-turn'
  turn.contentEditable = 'false'
  const margins = split?.kind === 'block' ? split.margins : { above: 0, below: 0 }
  if (isAround) {
    // Placed pictures would push down anything but a block like those around it, whose margins meet.
    turn.style.display = 'block'
    turn.style.marginTop = `${-back - Math.max(margins.above, margins.below)}px`
    return turn
  }
  turn.style.marginTop = `calc(${-back - margins.above}px - ${split?.justified ? 1 : 0}lh)`
  turn.style.marginBottom = `${-margins.below}px`
  return turn
}

const ARABIC = /^\p{Script=Arabic}{2}$/u
const LATIN = /^\p{Script=Latin}{2}$/u
const JOINER = '\u200d'

/**
 * What a cut line needs beside the page's end: inside a word Arabic letters stay joined and a hyphenated word keeps its
 * hyphen; on paper a justified line needs another one after it to be as wide as the others.
 */
function joints({ view, layout }: Pass, pos: number, stretch: string): Decoration[] {
  const letters = view.state.doc.textBetween(pos - 1, pos + 1)
  const joint = (text: string, side: number, classes = 'pw-joint', marks?: []) => {
    const draw = () => {
      const element = document.createElement('span')
      element.className = classes
      element.textContent = text
      return element
    }
    return widget(pos, classes + text + side, draw, { side, marks })
  }
  const parts: Decoration[] = []
  if (ARABIC.test(letters)) parts.push(joint(JOINER, -2), joint(JOINER, -0.5))
  if (LATIN.test(letters) && layout.hyphenation?.mode === 'auto') parts.push(joint('-', -2))
  // Outside the marks of the text, like the page's end: the style sheet finds them side by side.
  if (stretch) parts.push(joint('', -1.5, `pw-joint ${stretch}`, []))
  return parts
}

function blockTurn(
  pass: Pass,
  split: SplitInfo,
  content: Drawn,
  margins = { above: 0, below: 0 },
): HTMLElement {
  const holder = div('pw-turn pw-block-wrap')
  holder.style.marginTop = `${-margins.above}px`
  holder.style.marginBottom = `${-margins.below}px`
  const root = pageWide(pass, split)
  content.into(root)
  coverGround(root, pass, split)
  holder.append(root)
  return holder
}

/** The header rows of a table stand again where it goes on. */
function withHead(turn: HTMLElement, rows?: ColumnRows, left = 0): HTMLElement {
  if (!rows) return turn
  turn.classList.add('pw-start')
  const { head } = rows
  if (!head) return turn
  turn.classList.add('pw-headed')
  turn.append(repeatedHead(head.html, head.height, left))
  return turn
}

/** `lefts` tells how far to the side rows stand that are drawn together. */
function rowsApart(
  doc: PmNode,
  pos: number,
  rows: ColumnRows,
  lefts: ReadonlyMap<number, number>,
): Decoration[] {
  const table = doc.nodeAt(pos)!
  const styles = stylesOfRows(table, rows)
  const side = rows.isRightToLeft ? -1 : 1
  const leads: number[] = []
  table.forEach((_row, offset) => {
    leads.push(side * (lefts.get(pos + 1 + offset) ?? 0))
  })
  // An empty cell moves rows only one way, so all begin where the first column of the page does.
  const back = Math.min(0, ...leads)
  const edge = (rows.width - sum(rows.columns)) / 2 // half of the outer line
  const own = styles.get(0)! + (back ? `; --rows-left: ${side * back}px` : '')
  const looks = [nodeLook(pos, pos + table.nodeSize, { style: own, class: classOfTable(rows) })]
  table.forEach((row, offset, r) => {
    const start = pos + 1 + offset
    const lead = leads[r] - back
    const style = [styles.get(1 + offset), lead && `--row-lead: ${lead + edge}px`].filter(Boolean).join('; ')
    if (style) looks.push(nodeLook(start, start + row.nodeSize, { style, ...(lead && { class: ROW_LED }) }))
  })
  return looks
}

/** Two rows of the table: the end of one page, and the start of the next with the header rows again. */
function rowTurn(
  pass: Pass,
  sheets: Sheets,
  { pos, fill }: FlowBreak,
  split: RowSplit,
  page: number,
  nextFill: number,
  lean: number,
): Decoration[] {
  const { offset, colspan, headers, headHeight, table } = split
  const row = (side: 'pw-end' | 'pw-start', content: Drawn, head = '') => {
    const draw = () => {
      const element = document.createElement('tr')
      element.className = `pw-turn pw-row-break ${side}${head && ' pw-headed'}`
      const cell = element.insertCell()
      cell.colSpan = colspan
      const holder = div('pw-row-holder')
      const root = pageWide(pass, split)
      content.into(root)
      holder.append(root)
      cell.append(holder)
      if (head) cell.append(repeatedHead(head, headHeight, lean))
      return element
    }
    return widget(pos, [side, offset, colspan, pass.box.w, content.key, head, lean].join('|'), draw, {
      side: side === 'pw-end' ? -2 : -1,
    })
  }
  const start = sheets.pageStart(page + 1, nextFill, 'pw-header')
  const head = headers && `${table}<tbody>${headers}</tbody></table>`
  return [row('pw-end', stacked([sheets.pageEnd(page, fill), gapBand])), row('pw-start', start, head)]
}

/** Outside the page's own parts, so that it takes font and spacing from the table. */
function repeatedHead(html: string, height: number, lean: number): HTMLElement {
  const head = div('pw-repeat-head', height)
  if (lean) head.style.translate = `${lean}px`
  head.innerHTML = html
  return head
}

type CellsSplit = Extract<SplitInfo, { kind: 'cells' }>

function edgeLine({ left, width, border }: CutEdge): HTMLElement {
  const line = div('pw-edge')
  line.style.marginLeft = `${left}px`
  line.style.width = `${width}px`
  line.style.setProperty('--edge', border)
  return line
}

function headInCell({ html, height }: CutHead, { left, width }: CutEdge): HTMLElement {
  const head = repeatedHead(html, height, 0)
  head.style.marginLeft = `${left}px`
  head.style.width = `${width}px`
  return head
}

/** Through a row: the first cell shows the page's end, the others leave as much room. */
function cellTurns(
  pass: Pass,
  sheets: Sheets,
  { pos, fill }: FlowBreak,
  split: CellsSplit,
  page: number,
  nextFill: number,
): Decoration[] {
  // Positions in the split count from the block, and the break stands at the first of them.
  const start = pos - split.cells[0].pos
  const { head } = split
  return split.cells.map(({ pos: at, margins, lead }, i) => {
    const turn = i ? sheets.room(page, fill, nextFill) : sheets.turn(page, fill, nextFill)
    const edge = i ? undefined : split.edge
    const content: Drawn = {
      key: `${lead}|${JSON.stringify([edge, head])}|${turn.key}`,
      into: root => {
        if (lead) root.append(div('pw-lead', lead))
        if (edge) root.append(edgeLine(edge))
        turn.into(root)
        if (edge) root.append(head ? headInCell(head, edge) : edgeLine(edge))
        else if (head) root.append(div('pw-lead', head.height))
      },
    }
    const look: SplitInfo = i
      ? { kind: 'text', offset: 0 }
      : { kind: 'text', offset: split.offset, ground: split.ground }
    const draw = () => {
      const element = margins ? blockTurn(pass, look, content, margins) : inlineTurn(pass, look, content)
      if (i) element.classList.add('pw-beside')
      return element
    }
    return widget(
      start + at,
      ['cell', i, JSON.stringify(margins), split.offset, content.key].join('|'),
      draw,
      margins ? {} : { marks: [] },
    )
  })
}
