// One pass over the pages as decorations: page ends between and inside blocks, columns, and looks of moved blocks.
import { Decoration } from '@tiptap/pm/view'
import { RAISED } from '../columnText'
import type { PageContributor, Pass } from '../contributor'
import type { ColumnRows, SplitInfo } from '../model/cut'
import { HELD_ROW } from '../model/rowsApart'
import { div, widgetRoot } from './bands'
import { leaningParts, nodeLook, pagesWithBoxes, placedLooks, standingIn, withoutPlaced } from './looks'
import { type Drawn, SHEET_GAP, Sheets } from './sheets'
import { cellTurns, rowsApart, rowTurn, withHead } from './tables'
import { blockTurn, columnTurn, inlineTurn, joints } from './turns'
import { widget } from './widget'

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
          if (end.isUnder) turn.classList.add('pw-under-pictures')
          return turn
        }
        decorations.push(widget(pos, `${key}|${end.isBeside}|${end.isUnder}`, draw, { marks: [] }))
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
  decorations.push(...placedLooks(pass, boxPages))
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

const fillOf = (height: number) => {
  const fill = div('pw-fill pw-open')
  fill.style.height = `${height}px`
  return fill
}
