// The ends of pages: between blocks, and inside them.
import type { Decoration } from '@tiptap/pm/view'
import type { Pass } from '../contributor'
import type { SplitInfo } from '../model/cut'
import { ofKind, type PageEnd } from '../model/pageFlow'
import { between, shared } from './between'
import type { CutTables } from './cutTables'
import type { DrawnTurn } from './drawnTurns'
import { type Leaning, standingIn } from './looks'
import { SHEET_GAP, type Sheets } from './sheets'
import { cellTurns, rowTurn, withHead } from './tables'
import { blockTurn, inlineTurn, joints } from './turns'
import { widget } from './widget'

/**
 * Draws the end of each page by the kind of place where it falls: between blocks, between or
 * inside table rows, in a node that draws itself, or inside a block. pageEnds walks the ends in
 * document order with a running page number, asks the sheets for the content between two pages and
 * notes in the shared tables object which tables were cut. Its caller reads that object only
 * afterwards. Turns in nodes that draw themselves are returned apart, as they are no decorations.
 */
export interface PageDecorations {
  decorations: Decoration[]
  drawnTurns: DrawnTurn[]
}

/** `fills` are the empty heights of all pages. */
export function pageEnds(
  pass: Pass,
  sheets: Sheets,
  fills: readonly number[],
  leaning: Leaning,
  tables: CutTables,
): PageDecorations {
  const decorations: Decoration[] = []
  const drawnTurns: DrawnTurn[] = []
  const leftAt = (at: number) => leaning.nodes.find(({ pos }) => pos === at)?.left ?? 0
  let page = 1
  ofKind(pass.flow, 'page').forEach((end, i) => {
    const { pos, prevMargin, nextMargin, fill, endPages = [] } = end
    // There is one more fill than there are ends, so the page after this end has its fill at i +
    // 1.
    const nextFill = fills[i + 1]
    const split = end.split && standingIn(leaning, end.split, pos)
    // Called for every end; it does nothing unless the split has rows.
    tables.goOnAt(pos, split)
    if (!split)
      decorations.push(
        between(pass, pos, 'break', prevMargin, nextMargin, sheets.turnAt(end, page, nextFill)),
      )
    else if (split.kind === 'row') {
      decorations.push(...rowTurn(pass, sheets, end, split, page, nextFill, leftAt(pos)))
      tables.endAt(pos)
    } else if (split.kind === 'cells') {
      decorations.push(...cellTurns(pass, sheets, end, split, page, nextFill))
      // The cut row has to grow by all that stands between its two parts: the turn itself and the
      // head that is repeated after it.
      const height = sheets.heightOfTurn(page, fill, nextFill) + (split.head?.height ?? 0)
      if (split.held) tables.hold(pos - split.cells[0].pos, split.held, { height, gap: SHEET_GAP })
    } else if (split.kind === 'drawn') {
      const content = sheets.turn(page, fill, nextFill)
      const key = keyOf(pass, split, content.key)
      drawnTurns.push({ pos, ...split, key, draw: () => blockTurn(pass, split, content) })
    } else decorations.push(...insideBlock(pass, end, split, sheets.turn(page, fill, nextFill), leftAt(pos)))
    // One end can stand for several pages: on page 3 with two end pages and a blank one, the next
    // is 3 + 2 + 1 = 6; usually it is just one more.
    page += Math.max(1, endPages.length) + Number(end.blank ?? false)
  })
  return { decorations, drawnTurns }
}

const keyOf = ({ box }: Pass, split: SplitInfo, content: string) =>
  [split.kind, shared(box), split.offset, JSON.stringify(split.ground), content].join('|')

/** Between nested blocks, or between lines. */
function insideBlock(
  pass: Pass,
  { pos, isBeside, isUnder }: PageEnd,
  split: Extract<SplitInfo, { kind: 'text' | 'block' }>,
  content: ReturnType<Sheets['turn']>,
  left: number,
): Decoration[] {
  // Whatever changes the drawing must be in the key, since widgets with equal keys count as the
  // same and the old element would stay.
  const key = `${keyOf(pass, split, content.key)}|${isBeside}|${isUnder}`
  const drawn = (turn: HTMLElement) => {
    if (isBeside) turn.classList.add('pw-beside-pictures')
    if (isUnder) turn.classList.add('pw-under-pictures')
    return turn
  }
  if (split.kind === 'text') {
    const draw = () => drawn(inlineTurn(pass, split, content))
    return [...joints(pass, pos, split.justified ? 'pw-stretch' : ''), widget(pos, key, draw, { marks: [] })]
  }
  const { margins, rows } = split
  // Undefined for a block without rows, so that only a table hands on its shift to the side, even
  // when that is 0.
  const lead = rows && left
  const blockKey = `${key}|${margins.above},${margins.below}|${lead}|${rows?.head?.html}`
  return [widget(pos, blockKey, () => drawn(withHead(blockTurn(pass, split, content, margins), rows, lead)))]
}
