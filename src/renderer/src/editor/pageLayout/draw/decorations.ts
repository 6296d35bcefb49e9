// One pass over the pages as decorations: each kind of correction is drawn by a function of its own.
import { Decoration } from '@tiptap/pm/view'
import { RAISED } from '../columnText'
import type { PageContributor, Pass } from '../contributor'
import { ofKind } from '../model/pageFlow'
import { between, columnStart, gap, narrowing } from './between'
import { CutTables } from './cutTables'
import { type PageDecorations, pageEnds } from './ends'
import { type Leaning, leaningParts, nodeLook, placedLooks, withoutPlaced } from './looks'
import { Sheets } from './sheets'
import { columnTurn } from './turns'

/**
 * Turns the computed flow of the pages into one list of decorations, plus the turns that must be
 * put by hand into nodes that draw themselves. The sheets supply what stands at page ends, and the
 * leaning parts tell what has to be moved sideways. The tables object is shared state: pageEnds
 * and the column starts report cut tables to it, and leaningLooks reads them out, so it has to run
 * after both.
 */
export function buildDecorations(pass: Pass, contributors: readonly PageContributor[]): PageDecorations {
  const { flow, view } = pass
  const { doc } = view.state
  const sheets = new Sheets(pass, contributors)
  const tables = new CutTables(pass)
  const leaning = leaningParts(doc, ofKind(flow, 'lean'))
  // When endnotes follow the text, the fill of the last text page stands with the first of their
  // pages. The list then holds one more fill than there are page ends, so the end at index i finds
  // the next page's fill at i + 1.
  const lastFill = flow.endPages[0]?.fill ?? flow.endFill
  const fills = [...ofKind(flow, 'page').map(({ fill }) => fill), lastFill]
  const first = sheets.pageStart(1, fills[0], 'pw-header')
  const last = flow.endPages.length
    ? sheets.endnotes(flow.pages - flow.endPages.length + 1, flow.endPages)
    : sheets.pageEnd(flow.pages, flow.endFill)
  const ends = pageEnds(pass, sheets, fills, leaning, tables)
  const drawnTurns = [...ends.drawnTurns]
  const columnStarts = ofKind(flow, 'column').flatMap(start => {
    const { pos, back, split } = start
    // Such a node draws its own lines, so a widget can't stand between them; the turn joins those
    // of the page ends.
    if (split?.kind === 'drawn') {
      drawnTurns.push({ pos, ...split, key: `column|${back}`, draw: () => columnTurn(back, split) })
      return []
    }
    tables.goOnAt(start.pos, start.split)
    return columnStart(pass, start, leaning.nodes.find(({ pos }) => pos === start.pos)?.left ?? 0)
  })
  return {
    decorations: [
      between(pass, 0, 'first', 0, flow.firstMargin, first),
      ...ends.decorations,
      ...columnStarts,
      ...ofKind(flow, 'gap').map(one => gap(pass, one)),
      ...ofKind(flow, 'narrowing').map(narrowing),
      ...placedLooks(pass),
      ...ofKind(flow, 'taken').map(({ pos, size, look }) => nodeLook(pos, pos + size, { style: look })),
      ...leaningLooks(pass, leaning, tables),
      ...contributors.flatMap(({ decorations }) => decorations?.(pass) ?? []),
      between(pass, doc.content.size, 'end', flow.lastMargin, 0, last, 1),
    ],
    drawnTurns,
  }
}

/** What stands in another column, or in other margins, than the beginning of its block; and the looks of cut tables. */
function leaningLooks({ view }: Pass, { nodes, texts }: Leaning, tables: CutTables): Decoration[] {
  const looks: Decoration[] = []
  const rowLefts = new Map<number, number>()
  for (const { pos, end, left, wider, isAround } of nodes) {
    // Rows drawn together get no look here; their shift is handed on to the looks of the table.
    if (tables.drawsTogether(pos)) {
      rowLefts.set(pos, left)
      continue
    }
    // What is only shown elsewhere would run around the pictures of its first column.
    const style = isAround
      ? `position: relative; margin-left: ${left}px; margin-right: ${-left - wider}px`
      : `position: relative; left: ${left}px${wider ? `; margin-right: ${-wider}px` : ''}`
    // Either way the block grows by `wider`: with left 300 and wider 20, a block among pictures
    // gets a right margin of -320, of which 300 only make up for the left margin.
    looks.push(nodeLook(pos, end, { style }))
  }
  for (const { from, to, left, top = 0 } of texts) {
    const style = `position: relative; left: ${left}px${top ? `; top: ${top}px` : ''}`
    const look = top ? { style, class: RAISED } : { style }
    for (const [start, end] of withoutPlaced(view.state.doc, from, to))
      looks.push(Decoration.inline(start, end, look, { key: `lean|${style}` }))
  }
  return [...looks, ...tables.looks(rowLefts)]
}
