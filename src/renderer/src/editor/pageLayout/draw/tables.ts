// The end of a page or column inside a table: between its rows, with the header rows again, and through its cells.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { Decoration } from '@tiptap/pm/view'
import { borderCss } from '../../schema/tables'
import type { Pass } from '../contributor'
import type { ColumnRows, CutEdge, CutHead, RowSplit, SplitInfo } from '../model/cut'
import type { PageEnd } from '../model/pageFlow'
import { classOfTable, ROW_LED, stylesOfRows } from '../model/rowsApart'
import { div } from './bands'
import { nodeLook } from './looks'
import { type Drawn, gapBand, type Sheets, stacked } from './sheets'
import { blockTurn, inlineTurn, pageWide } from './turns'
import { widget } from './widget'

export const sum = (widths: readonly number[]) => widths.reduce((all, width) => all + width, 0)

/** The header rows of a table stand again where it goes on. */
export function withHead(turn: HTMLElement, rows?: ColumnRows, left = 0): HTMLElement {
  if (!rows) return turn
  turn.classList.add('pw-start')
  const { head } = rows
  if (!head) return turn
  turn.classList.add('pw-headed')
  turn.append(repeatedHead(head.html, head.height, left))
  return turn
}

/** `lefts` tells how far to the side rows stand that are drawn together. */
export function rowsApart(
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

/** Of the row that stayed on the page before, to which the next one may leave its upper line. */
function lineUnder(above: PmNode | null): string {
  const lines = above?.children.map(({ attrs: { borders, borderless } }) =>
    borders?.bottom && !borderless ? borderCss(borders.bottom) : 'none',
  )
  return lines?.every(line => line === lines[0]) ? lines[0] : 'none'
}

/** Two rows of the table: the end of one page, and the start of the next with the header rows again. */
export function rowTurn(
  pass: Pass,
  sheets: Sheets,
  { pos, fill }: PageEnd,
  split: RowSplit,
  page: number,
  nextFill: number,
  lean: number,
): Decoration[] {
  const { offset, colspan, headers, headHeight, table, outer } = split
  const line = headers ? 'none' : lineUnder(pass.view.state.doc.resolve(pos).nodeBefore)
  const row = (side: 'pw-end' | 'pw-start', content: Drawn, head = '') => {
    const draw = () => {
      const element = document.createElement('tr')
      element.className = `pw-turn pw-row-break ${side}${head && ' pw-headed'}`
      const cell = element.insertCell()
      cell.colSpan = colspan
      if (side === 'pw-start' && line !== 'none') cell.style.borderBottom = line
      const holder = div('pw-row-holder')
      const root = pageWide(pass, split)
      content.into(root)
      holder.append(root)
      cell.append(holder)
      if (head) cell.append(repeatedHead(head, headHeight, lean + outer[0], outer[1]))
      return element
    }
    return widget(
      pos,
      [side, offset, colspan, pass.box.w, content.key, head, lean, outer, line].join('|'),
      draw,
      {
        side: side === 'pw-end' ? -2 : -1,
      },
    )
  }
  const start = sheets.pageStart(page + 1, nextFill, 'pw-header')
  const head = headers && `${table}<tbody>${headers}</tbody></table>`
  return [row('pw-end', stacked([sheets.pageEnd(page, fill), gapBand])), row('pw-start', start, head)]
}

/** Outside the page's own parts, so that it takes font and spacing from the table. */
function repeatedHead(html: string, height: number, left: number, top = 0): HTMLElement {
  const head = div('pw-repeat-head', height)
  if (left || top) head.style.translate = `${left}px ${top}px`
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
export function cellTurns(
  pass: Pass,
  sheets: Sheets,
  { pos, fill }: PageEnd,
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
